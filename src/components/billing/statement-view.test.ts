import { expect, it } from 'vitest';
import {
  collectScenes,
  filterByScene,
  formatStatementAmount,
  formatStatementTime,
  mergeStatementPage,
  summarizeMonth,
} from './statement-view';

const entry = (id: number | string, scene: string | undefined, amount: number, at = '2026-09-18T06:12:00') => ({
  statement_id: id,
  meter_key: scene,
  occurred_at: at,
  amount_ucr: amount,
});

it('puts pages together without repeating an entry, and keeps what the last page says of the next', () => {
  const first = mergeStatementPage([], { items: [entry(1, 'recharge', -5), entry('1', 'recharge', -5)], has_more: true, next_cursor: 'a' });
  const both = mergeStatementPage(first.items, { items: [entry(1, 'x', 0), entry(2, '', 1)], has_more: true, next_cursor: '' });
  expect([both.items.map(({ id, scene }) => id + scene), both.hasMore, both.nextCursor]).toEqual([['1recharge', '2'], true, '']);
});

it('sums a month by what was paid for, the largest first, and leaves out what has no time', () => {
  const { items } = mergeStatementPage([], {
    items: [
      entry(1, 'ai_usage', 1_680_000),
      entry(2, 'ai_tokens', 320_000),
      entry(3, 'recharge', -315_000_000),
      entry(4, undefined, 0),
      entry(5, 'ai_usage', 1_000_000, '2026-08-31T10:00:00'),
      entry(6, 'ai_usage', 1_000_000, 'soon'),
    ],
    has_more: false,
    next_cursor: '',
  });
  const { spent, received, byScene } = summarizeMonth(items, '2026-09');
  expect([spent, received, byScene.map(({ label, count, net }) => `${label} ${count} ${formatStatementAmount(net)}`)]).toEqual([
    2,
    315,
    ['充值 1 +315', 'AI 调用 1 -1.68', 'AI 调用 1 -0.32', '其他 1 0'],
  ]);
  expect([collectScenes(items).length, filterByScene(items, 'ai_usage').length, filterByScene(items, null).length]).toEqual([3, 3, 6]);
});

it.each([
  ['2026-09-18T06:12:00', '09-18 06:12'],
  ['2025-12-31T23:59:00', '2025-12-31'],
  ['soon', 'soon'],
])('tells when %s was', (text, told) => {
  expect(formatStatementTime(text, new Date('2026-09-20T00:00:00'))).toBe(told);
});
