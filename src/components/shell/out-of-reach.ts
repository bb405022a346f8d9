/** For what lies behind something else: no screen reader gets there. */
export const outOfReach = (isBehind: boolean) => ({ 'aria-hidden': isBehind });
