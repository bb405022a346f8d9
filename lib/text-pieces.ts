import { firstUnits } from './cut-text';

const PIECE = 1000;
const LINES = /^[^]+(?=\n)/;
const WORDS = /^[^]{500,} /;

/** A long text in pieces that can be drawn one below the other. Where possible a piece ends with a line, or at least with a word. */
export function textPieces(text: string): readonly string[] {
  const pieces: string[] = [];
  for (let from = 0; from < text.length;) {
    // Never the whole rest: a phone would copy it each time.
    const most = firstUnits(text.slice(from, from + PIECE + 1), PIECE);
    const isLast = from + most.length === text.length;
    const [piece] = (isLast ? null : (LINES.exec(most) ?? WORDS.exec(most))) ?? [most];
    pieces.push(piece);
    from += piece.length;
    if (text[from] === '\n') from++;
  }
  return pieces;
}
