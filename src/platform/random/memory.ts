import { createSeededRandom, makeUuid } from '../../../lib/random';
import type { Randomness } from './port';

/** The same numbers and ids for the same seed. */
export function createMemoryRandomness(seed = 1): Randomness {
  const next = createSeededRandom(seed);
  return { next, uuid: () => makeUuid(next) };
}
