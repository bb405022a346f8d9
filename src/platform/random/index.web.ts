import type { Randomness } from './port';

export const randomness: Randomness = { next: Math.random, uuid: () => crypto.randomUUID() };
