import { expect, it } from 'vitest';
import { textPieces } from './text-pieces';

it('cuts a long text where its lines end, else between words, and never within an emoji', () => {
  const lines = `${'a line\n\n'.repeat(900)}the end`;
  expect(textPieces(lines).join('\n')).toBe(lines);
  expect(textPieces(`${'a'.repeat(1000)}\nb`)).toEqual(['a'.repeat(1000), 'b']);
  const words = textPieces('some words '.repeat(900));
  expect([words.join(''), words.filter((piece) => !piece.endsWith(' '))]).toEqual(['some words '.repeat(900), []]);
  expect(textPieces(`a${'😀'.repeat(900)}`).map(({ length }) => length)).toEqual([999, 802]);
});
