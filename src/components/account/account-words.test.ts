import { expect, it } from 'vitest';
import { formatAge, formatRelativeTime, maskAccountPhone } from './account-words';

const now = Date.UTC(2027, 0, 1);
const [second, minute, hour] = [1000, 60_000, 3_600_000];

it.each([
  [0, '刚刚'],
  [-30 * second, '刚刚'],
  [-31 * second, '1分钟前'],
  [30 * second, '1分钟后'],
  [-90 * second, '1分钟前'],
  [90 * second, '2分钟后'],
  [-59.5 * minute, '59分钟前'],
  [-59.5 * minute - second, '1小时前'],
  [-90 * minute - 31 * second, '2小时前'],
  [-23.5 * hour, '23小时前'],
  [23.5 * hour, '1天后'],
  [-36 * hour, '1天前'],
  [-400 * 24 * hour, '400天前'],
])('%d ms from now is %s', (offset, text) => {
  expect(formatRelativeTime(now + offset, now)).toBe(text);
  expect(formatRelativeTime(new Date(now + offset).toISOString(), now)).toBe(text);
});

it('has what is over in the past, whatever clock has dated it', () => {
  const ages = [-2 * hour, 2 * hour].map((offset) => formatAge(new Date(now + offset).toISOString(), now));
  expect([...ages, formatAge('', now)]).toEqual(['2小时前', '刚刚', '未知']);
});

it('shows no more of a phone number than one needs to know it by', () => {
  expect(formatRelativeTime('yesterday', now)).toBe('未知');
  expect(['', 'Orvo account', ' me@example.com ', '+86 138-0013-8000', '123456', '1234567'].map(maskAccountPhone)).toEqual([
    '未绑定手机号',
    '未绑定手机号',
    'me@example.com',
    '861****8000',
    '123456',
    '123****4567',
  ]);
});
