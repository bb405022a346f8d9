import { createSeededRandom } from '../../../lib/random';
import type { Randomness } from './port';

/** The same numbers and ids for the same seed. */
export function createMemoryRandomness(seed = 1): Randomness {
  const next = createSeededRandom(seed);
  const digit = (from: number, size: number) => (from + Math.floor(next() * size)).toString(16);
  return {
    next,
    uuid: () => 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (place) => (place === 'x' ? digit(0, 16) : digit(8, 4))),
  };
}
