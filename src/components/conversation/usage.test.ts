import { expect, test } from 'vitest';
import { buildUsageDetailRows, formatCtxPercent, formatDetailCost, isContextNearlyFull } from './usage';

test('percentages are whole, between nothing and all, and warn from 70 on', () => {
  const shown = [69.5, 69.4, 150, Infinity, -5, Number.NaN, null].map((value) => [formatCtxPercent(value), isContextNearlyFull(value)]);
  expect(shown).toEqual([
    ['70%', true],
    ['69%', false],
    ['100%', true],
    ['100%', true],
    ['0%', false],
    ['—', false],
    ['—', false],
  ]);
});

test('the card leaves out caches that were not used, and what is unknown counts as nothing', () => {
  const line = { input: 1234, output: 999, ctxPercent: 20, contextUsed: 40_000, contextLimit: 200_000, cacheRead: 0, cacheWrite: 0 };
  expect(buildUsageDetailRows(line, null).map(({ value }) => value)).toEqual(['1.2k', '999', '$0.000', '40.0k / 200k（20%）', '—']);
  expect(buildUsageDetailRows({ ...line, cacheRead: 20_000_000, cacheWrite: 5 }, 'Σ38.4').map(({ value }) => value)).toContain('20.0M');
  expect([1, 0.5, 0, -1].map(formatDetailCost)).toEqual(['$1.00', '$0.500', '$0.000', '$0.000']);
});
