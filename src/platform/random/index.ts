import { randomUUID } from 'expo-crypto';
import type { Randomness } from './port';

export const randomness: Randomness = { next: Math.random, uuid: randomUUID };
