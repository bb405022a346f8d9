import { firstUnits } from './cut-text';

const PIECE = 1000;

/** A long text in pieces that can be drawn one by one; each ends where a line does, if there is one. */
export function textPieces(text: string): readonly string[] {
  const pieces: string[] = [];
  for (let rest = text; rest !== '';) {
    const most = firstUnits(rest, PIECE);
    const line = most === rest ? -1 : most.lastIndexOf('\n');
    pieces.push(line > 0 ? rest.slice(0, line) : most);
    rest = rest.slice(line > 0 ? line + 1 : most.length);
  }
  return pieces;
}
