import { expect, it } from 'vitest';
import { breakable } from './breakable';

it.each([
  ['Thai', 'ที่นี้'],
  ['Burmese', 'မန္တလေး'],
  ['Khmer', 'ខ្មែរ'],
])('an endless word may end a line now and then, and keeps its letters whole: %s', (_, word) => {
  const text = word.repeat(300);
  const pieces = breakable(text).split('\u200b');
  expect(pieces.join('')).toBe(text);
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThanOrEqual(220);
  expect(pieces.filter((piece) => /^\p{M}|[\u1039\u17d2]$/u.test(piece))).toEqual([]);
  expect(breakable(word)).toBe(word);
});
