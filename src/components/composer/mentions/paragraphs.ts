import type { MentionProjection } from './mention-editor';

interface Piece {
  readonly text: string;
  readonly kind: 'plain' | 'installed' | 'missing';
}

/** What stands between two line feeds, in the order in which it is drawn. */
export type Paragraph = readonly Piece[];

/** The shown text with its names. No name goes over the end of a paragraph. */
export function paragraphsOf({ text, mentions }: MentionProjection, installed: ReadonlySet<string>): readonly Paragraph[] {
  let next = 0;
  let start = 0;
  return text.split('\n').map((line) => {
    const end = start + line.length;
    const pieces: Piece[] = [];
    let done = start;
    for (let mention = mentions[next]; mention !== undefined && mention.displayEnd <= end; mention = mentions[++next]) {
      const { id, displayStart, displayEnd } = mention;
      if (displayStart > done) pieces.push({ text: text.slice(done, displayStart), kind: 'plain' });
      pieces.push({ text: text.slice(displayStart, displayEnd), kind: installed.has(id) ? 'installed' : 'missing' });
      done = displayEnd;
    }
    if (done < end) pieces.push({ text: text.slice(done, end), kind: 'plain' });
    start = end + 1;
    return pieces;
  });
}
