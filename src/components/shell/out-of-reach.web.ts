/** For what lies behind something else: no screen reader gets there, nor does the Tab key. */
export const outOfReach = (isBehind: boolean) => ({ 'aria-hidden': isBehind, inert: isBehind });
