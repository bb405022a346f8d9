import { expect, it } from 'vitest';
import { relayLackText, relayLimitText, relayQuotaSnapshot } from './relay-facts';

const NEW_YEAR = Date.UTC(2024, 11, 31, 16);
const now = NEW_YEAR - 60_000;
const ofDay = { mediumRemainingBytes: 500_000, resetAt: NEW_YEAR };

it('names the size that does not fit, what is left, and when there is more, in Beijing’s time', () => {
  expect(relayLackText(ofDay, [599_001], now)).toMatch(/600 KB.*2025-01-01 00:00.*500000 B/);
  expect(relayLackText({ ...ofDay, mediumRemainingBytes: 2_000_000 }, [1_500_000, 1_500_000], now)).toMatch(/1\.5 MB.*500000 B/);
  expect(relayLackText({ ...ofDay, mediumRemainingBytes: 0 }, [1_500_000], now)).not.toContain('MB');
  expect(relayLackText(ofDay, [300_000, 200_000], now)).toBeUndefined();
});

it('says whether the account or the node has too much to carry', () => {
  const texts = (['account', 'node'] as const).map((congestion) => relayLimitText({ ...ofDay, congestion }, now));
  expect(new Set(texts).size).toBe(2);
});

it.each([
  ['5 s', { remainingBytes: 5_000_000 }, now + 5000],
  ['until the next day when nothing is left', { remainingBytes: 0 }, NEW_YEAR],
  ['as long as the crowd is said to last', { remainingBytes: 0, congestion: 'node-congestion', retryAfterMs: 12_000 }, now + 12_000],
  ['but never past the day', { remainingBytes: 9, congestion: 'node-congestion', retryAfterMs: 90_000 }, NEW_YEAR],
  ['not at all when it is more than a day has', { remainingBytes: 20_000_001 }, undefined],
])('believes the link service %s', (_, status, until) => {
  expect(relayQuotaSnapshot({ kind: 'daily-quota', resetAt: NEW_YEAR, ...status }, now)?.until).toBe(until);
});
