import { expect, it } from 'vitest';
import {
  formatCreditBalance,
  formatCreditBalanceInteger,
  formatCreditsValue,
  formatSignedCreditsUcr,
  walletBalanceToCredits,
} from './credits';

it.each([
  ['1500000', 1.5],
  ['-2500000', -2.5],
  ['5', 0.000005],
  ['-0', 0],
  [1_500_000, 1.5],
  ['9223372036854775807', 9223372036854.775],
  ['-9223372036854775808', -9223372036854.775],
])('reads a wallet of %s micro-credits', (balanceUcr, credits) => {
  expect(walletBalanceToCredits({ balanceUcr })).toBe(credits);
});

it('refuses a wallet that is no whole number of 64 bits', () => {
  for (const balanceUcr of ['12345678901234567890', '007', '+5', '1.5', '', null, 1.5]) {
    expect(() => walletBalanceToCredits({ balanceUcr })).toThrow('Invalid wallet µcr balance');
  }
  expect(() => walletBalanceToCredits({ balanceUcr: '9223372036854775808' })).toThrow('exceeds int64');
  expect(() => walletBalanceToCredits({ balance: Number.NaN })).toThrow('Invalid wallet balance');
  expect(walletBalanceToCredits({ balance: 12.5 })).toBe(12.5);
});

it('writes credits short in statements and grouped in balances', () => {
  expect([0, 123.4, 99.999, 12.5, 10, 0.05, 0.001, 0.000001, -150.5, Number.NaN].map(formatCreditsValue)).toEqual([
    '0',
    '123',
    '100',
    '12.5',
    '10',
    '0.05',
    '0.001',
    '0.000001',
    '-150',
    '—',
  ]);
  expect([2_500_000, -1_000_000, 0, 123_456_789].map((amount) => formatSignedCreditsUcr(amount))).toEqual(['-2.5', '+1', '0', '-123']);
  expect(formatCreditBalance(1234567.1234567)).toBe('1,234,567.123457');
  expect([1234567.6, -0.4, -0.6].map((credits) => formatCreditBalanceInteger(credits))).toEqual(['1,234,568', '0', '-1']);
});
