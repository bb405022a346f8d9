import type { Inline } from './parse-markdown';

/** Beyond this a cell breaks its lines. */
const WIDEST = 18;

/** How wide each column of a table has to be for its longest cell, in sizes of its letters. */
export function columnWidths(rows: readonly (readonly (readonly Inline[])[])[]): number[] {
  const columns = Math.max(0, ...rows.map((cells) => cells.length));
  return Array.from({ length: columns }, (_, at) =>
    Math.min(WIDEST, Math.max(...rows.map((cells) => widthOf(plainText(cells[at] ?? []))))),
  );
}

const plainText = (content: readonly Inline[]): string =>
  content
    .map((piece) => {
      if (typeof piece === 'string') return piece;
      if ('content' in piece) return plainText(piece.content);
      return piece.kind === 'code' ? `  ${piece.text}` : piece.name;
    })
    .join('');

/** Nobody knows the phone's font: room to spare looks better than a word that breaks. */
function widthOf(text: string): number {
  let width = 0;
  for (const letter of text)
    width += letter > '\u2e7f' ? 1 : /[A-Zmw@%&]/.test(letter) ? 0.8 : /[\sijlt.,:;'|()[\]]/.test(letter) ? 0.36 : 0.65;
  return width;
}
