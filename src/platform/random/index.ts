import type { Random } from '../../../lib/random';

/** The system's own random numbers. Everything else takes them as an argument. */
export const random: Random = Math.random;
