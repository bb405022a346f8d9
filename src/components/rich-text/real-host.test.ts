import { expect, it } from 'vitest';
import { realHost } from './real-host';

it.each([
  ['https://bank.example/login', 'https://evil.example/login', 'evil.example'],
  ['**bank.com**', 'https://bank.com@evil.example', 'evil.example'],
  ['bank.com/login', 'http://evil.example\\@bank.com', 'evil.example'],
  ['https://bank.example/login', 'https:///evil.example/login', 'evil.example'],
  ['前往 \u200bhttps://bank.example/login', 'https://evil.example', 'evil.example'],
  ['https://bank.com', 'https://www.Bank.com/login?next=1', undefined],
  ['README.md', 'https://code.example/README.md', undefined],
  ['the bank', 'https://bank.example', undefined],
  ['https://bank.com', 'tel:110', undefined],
])('%s that leads to %s names %s', (words, address, host) => {
  expect(realHost(address, words.startsWith('**') ? [{ kind: 'strong', content: [words.slice(2, -2)] }] : [words])).toBe(host);
});
