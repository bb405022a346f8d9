import { expect, it } from 'vitest';
import { playDay } from '../scenarios/live/play';

/** `npm run scenario -- live 17` tells the day of one number. */
const days = Array.from({ length: Number(process.env['SEEDS'] ?? 60) }, (_, index) => index + 1);

it('shows, after any mix of troubles, what a phone shows that has just read everything', { timeout: 10_000 * days.length }, async () => {
  for (const seed of days) {
    const { phone, found } = await playDay(seed);
    phone.host.dispose();
    expect({ seed, found }).toEqual({ seed, found: [] });
  }
});
