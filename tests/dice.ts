// What a test leaves to chance: the same seed draws the same again.
import { createSeededRandom } from '../lib/random';

export function createDice(seed: number) {
  const random = createSeededRandom(seed);
  return {
    random,
    /** A whole number. */
    upTo: (most: number) => Math.floor(random() * (most + 1)),
    pick: <T>(entries: readonly T[]) => entries[Math.floor(random() * entries.length)] as T,
  };
}
