const FIRST_MS = 200;
const LONGEST_MS = 800;

/** How long is waited before the next of a few quick tries: longer after each that has failed. */
export const retryPause = (failures: number): number => Math.min(LONGEST_MS, FIRST_MS * 2 ** Math.max(0, failures - 1));
