import { expect, it } from 'vitest';
import { otherPlace } from './other-place';

it.each([
  ['https://bank.example/login', 'https://evil.example/login', 'evil.example'],
  ['bank.com', 'https://bank.com@evil.example', 'evil.example'],
  ['bank.com/login', 'http://evil.example\\@bank.com', 'evil.example'],
  ['https://bank.example/login', 'https:///evil.example/login', 'evil.example'],
  ['前往 \u200bhttps://bank.example/login', 'https://evil.example', 'evil.example'],
  ['登录my.bank.io', 'https://evil.example/bank.io', 'evil.example'],
  ['ｂａｎｋ。ｄｅ', 'https://evil.example', 'evil.example'],
  ['中国银行.中国', 'https://evil.example', 'evil.example'],
  ['…bank.com。', 'https://evil.example', 'evil.example'],
  ['See bank.com.', 'https://evil.example', 'evil.example'],
  ['//bank.com/login', 'https://evil.example', 'evil.example'],
  ['evil.example (bank.sh/login)', 'https://evil.example', 'evil.example'],
  ['b\u00adank\u200b.com', 'https://evil.example', 'evil.example'],
  ['bank.\u0441om', 'https://evil.example', 'evil.example'],
  ['help@bank.com', 'https://evil.example', 'evil.example'],
  ['help@bank.com', 'mailto:help@bank.com?cc=%74hief@evil.example', 'help@bank.com, thief@evil.example'],
  ['https://bank.com', 'tel:110', '110'],
  ['955 88', 'tel:+1-900-95588', '+1-900-95588'],
  ['https://bank.com', 'orvo-app://echo', 'echo'],
])('%s that leads to %s is followed by %s', (words, address, place) => {
  expect(otherPlace(address, words)).toBe(place);
});

it.each([
  ['https://bank.com', 'https://www.Bank.com/login?next=1'],
  ['前往bank.com登录', 'https://bank.com'],
  ['https://api.bank.com:8443/v1.2/a.html', 'https://api.bank.com:8443/v1.2/a.html'],
  ['中国银行.中国', 'https://中国银行.中国/'],
  ['README.md、main.py 和 Node.js v1.2.3', 'https://code.example/README.md'],
  ['the bank', 'https://bank.example'],
  ['help@bank.com', 'https://bank.com/help'],
  ['Help@bank.com', 'mailto:help@bank.com?subject=Hi'],
  ['写信给我们', 'mailto:help@bank.com'],
  ['955-88', 'tel:95588'],
  ['灯笼库存', 'orvo-app://lantern-stock'],
])('%s that leads to %s says enough', (words, address) => {
  expect(otherPlace(address, words)).toBeUndefined();
});
