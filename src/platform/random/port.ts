import type { Random } from '../../../lib/random';

export interface Randomness {
  readonly next: Random;
  /** A version 4 UUID from the system's secure source. */
  uuid(): string;
}
