import { expect, it } from 'vitest';
import { formatDurationMs, formatTokenCount } from './formats';
import { subagentProgress } from './tools/subagent';
import { fitGroupTokens, toolResultSummary } from './tools/tool-group';

it('writes counts and durations as short as they can be read', () => {
  const counts = [-1, NaN, 999.4, 999.5, 1000, 1250, 99_950, 100_000, 999_500, 1_000_000, 12_345_678];
  expect(counts.map(formatTokenCount).join(' ')).toBe('0 0 999 1000 1.0k 1.3k 100.0k 100k 1000k 1.0M 12.3M');
  expect([-1, Infinity, 499, 1500, 59_500, 61_000, 3_600_000].map(formatDurationMs).join(' ')).toBe('0s 0s 0s 2s 1:00 1:01 60:00');
});

it.each([
  [[14, 14, 14], 54, true, [0, 1, 2]],
  [[14, 14, 14, 14, 14], 60, true, [0, -1, 4]],
  [[14, 14, 14, 14, 14], 60, false, [0, 1, -1]],
  [[90], 20, true, [0]],
  [[90], 20, false, [-1]],
  [[], 0, true, []],
])('fits %j into %d, keeping the last: %s', (widths, room, keepLast, shown) => {
  expect(fitGroupTokens(widths, room, keepLast)).toEqual(shown);
});

it('sums up results and progress', () => {
  expect(toolResultSummary(`\n\n  ${'x'.repeat(81)} \nmore`)).toBe(`${'x'.repeat(79)}…`);
  expect([0, 15, 16, 5000, NaN].map((calls) => Math.round(subagentProgress(calls) * 100))).toEqual([0, 75, 76, 99, 0]);
});
