import { parseAppDeepLink } from '../../../../shared/app-links/app-deep-link';
import type { MentionProjection } from './mention-editor';

export interface AppInText {
  readonly id: string;
  readonly href: string;
}

interface Piece {
  readonly text: string;
  readonly kind: 'plain' | 'installed' | 'missing';
  /** Of an app; people cannot be opened from here. */
  readonly app?: AppInText;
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
      const { id, href, displayStart, displayEnd } = mention;
      if (displayStart > done) pieces.push({ text: text.slice(done, displayStart), kind: 'plain' });
      const app = parseAppDeepLink(href) === null ? {} : { app: { id, href } };
      pieces.push({ text: text.slice(displayStart, displayEnd), kind: installed.has(id) ? 'installed' : 'missing', ...app });
      done = displayEnd;
    }
    if (done < end) pieces.push({ text: text.slice(done, end), kind: 'plain' });
    start = end + 1;
    return pieces;
  });
}

interface NamePart {
  readonly app: AppInText;
  readonly name: string;
  /** In which line it stands. */
  readonly line: number;
  /** The line up to where it begins, and up to where it ends. */
  readonly before: string;
  readonly through: string;
}

/** Where the names of apps stand in a paragraph that was broken into these lines; a name may go over several. */
export function namePartsOf(paragraph: Paragraph, lines: readonly string[]): readonly NamePart[] {
  let lineStart = 0;
  return lines.flatMap((text, line) => {
    const from = lineStart;
    lineStart += text.length;
    let at = 0;
    return paragraph.flatMap(({ text: name, app }) => {
      const [start, end] = [Math.max(at, from), Math.min(at + name.length, lineStart)];
      at += name.length;
      if (app === undefined || start >= end) return [];
      return { app, name, line, before: text.slice(0, start - from), through: text.slice(0, end - from) };
    });
  });
}
