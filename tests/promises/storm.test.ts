import { expect, it } from 'vitest';
import { playStorm } from '../scenarios/storm/play';

/** `npm run scenario -- storm 17` tells the day of one number. */
const days = Array.from({ length: Number(process.env['SEEDS'] ?? 20) }, (_, index) => index + 1);

it(
  'keeps what it has promised of prompts, letters, groups, favourites and files, whatever fails',
  { timeout: 20_000 * days.length },
  async () => {
    for (const seed of days) expect({ seed, broken: await playStorm(seed) }).toEqual({ seed, broken: [] });
  },
);
