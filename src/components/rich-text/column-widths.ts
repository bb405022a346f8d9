import type { Inline } from './parse-markdown';

/** Beyond this a cell breaks its lines. */
const WIDEST = 18;
const BOLD = 1.12;

/** How wide each column of a table has to be for its longest cell, in sizes of its letters. */
export function columnWidths(rows: readonly (readonly (readonly Inline[])[])[]): number[] {
  const columns = Math.max(0, ...rows.map((cells) => cells.length));
  return Array.from({ length: columns }, (_, at) => Math.min(WIDEST, Math.max(...rows.map((cells) => widthOf(cells[at] ?? [])))));
}

const widthOf = (content: readonly Inline[]): number =>
  content.reduce((width, piece) => {
    if (typeof piece === 'string') return width + widthOfText(piece);
    if ('content' in piece) return width + widthOf(piece.content) * (piece.kind === 'strong' ? BOLD : 1);
    return width + widthOfText('text' in piece ? `  ${piece.text}` : piece.name);
  }, 0);

/** Nobody knows the phone's font: room to spare looks better than a word that breaks. */
function widthOfText(text: string): number {
  let width = 0;
  for (const letter of text)
    width += letter > '\u2e7f' ? 1 : /[A-Zmw@%&]/.test(letter) ? 0.8 : /[\sijlt.,:;'|()[\]]/.test(letter) ? 0.36 : 0.65;
  return width;
}
