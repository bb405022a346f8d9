// Random numbers as an argument, so that a run can be repeated from its seed.

/** Answers a number from 0 up to, but not including, 1. */
export type Random = () => number;

/** The same numbers for the same seed, on every machine. */
export function createSeededRandom(seed: number): Random {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296;
  };
}

/** A random UUID (version 4). */
export function makeUuid(random: Random): string {
  const digit = (from: number, size: number) => (from + Math.floor(random() * size)).toString(16);
  return 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (place) => (place === 'x' ? digit(0, 16) : digit(8, 4)));
}

/** A name that nobody else has: the prefix, "_" and eight letters or digits. */
export const makeId = (random: Random, prefix: string): string => `${prefix}_${random().toString(36).slice(2, 10)}`;
