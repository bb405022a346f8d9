import { expect, it } from 'vitest';
import { accountsOf, dayText, keyOf, timeText } from './provider-records';

it('names accounts by what is known of them, and shows only quotas that end somewhere', () => {
  const limits = [
    { window: { label: '每周' }, amount: { limit: 500, usedFraction: 1.5 }, status: 'exhausted' },
    { label: '并发', amount: { used: 3 } },
    { label: '每月', amount: { used: 1 / 3, limit: 4, usedFraction: 0.25 }, status: 'new' },
  ];
  const accounts = accountsOf([
    { id: 'a', nickname: ' ', identityKey: 'who@mail.example', disabledCause: null, report: { limits } },
    { id: 'b', disabledCause: 'expired' },
    { nickname: 'nobody' },
    null,
  ]);
  expect(accounts.map(({ name, disabledCause }) => [name, disabledCause])).toEqual([
    ['who@mail.example', null],
    ['#b', 'expired'],
  ]);
  expect(accounts[0]?.quotas.map(({ label, used, amount, level }) => [label, used, amount, level])).toEqual([
    ['每周', 1, '?/500', 'exhausted'],
    ['每月', 0.25, '0.33/4', 'fine'],
  ]);
});

it('reads times as numbers and as texts, and shows nothing for what is none', () => {
  const date = new Date(2027, 0, 4, 9, 5);
  expect([date.getTime(), date.toISOString()].map(timeText)).toEqual(['01-04 09:05', '01-04 09:05']);
  expect([dayText(date.getTime()), dayText('soon'), timeText(undefined), timeText(9e15)]).toEqual(['01-04', '', '', '']);
});

it('takes a key without what a paste brings along, and none that the computer would read as something else', () => {
  expect([' sk-1 \n', 'sk\n1', ' ', '$KEY', '!cmd'].map(keyOf)).toEqual(['sk-1', null, null, null, null]);
});
