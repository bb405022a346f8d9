/** The median; of nothing, Infinity: no goal is reached by measuring nothing. */
export const middle = (values: readonly number[]): number => [...values].sort((a, b) => a - b)[values.length >> 1] ?? Infinity;
