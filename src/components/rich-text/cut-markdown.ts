// A long answer is drawn in pieces, so that only those on screen exist. Each reads by itself exactly as it does within the whole.
import { openFence } from './open-fence';

interface MarkdownPart {
  readonly text: string;
  /** Lines of it that say where links lead. */
  readonly definitions: string;
}

export interface MarkdownParts {
  readonly text: string;
  readonly parts: readonly MarkdownPart[];
  /** Those of all parts: any part may refer to them. */
  readonly definitions: string;
}

const LEAST_LENGTH = 900;

/** At the start of a line: a fence, a definition, or nothing before a line that begins something new. */
const LANDMARK =
  /^(?: {0,3}(?<fence>`{3,}|~{3,})(?<words>.*)|(?:[ >]|[-*+] |\d+[.)] )*(?<definition>\[[^\]\n\r\u2028\u2029]+\]:[ \t]*(?:\S.*|\n.*))|[ \t]*\n(?=[^\s\-*+><\d]))/gm;

export function cutMarkdown(text: string, before?: MarkdownParts): MarkdownParts {
  const parts = before !== undefined && text.startsWith(before.text) ? before.parts.slice(0, -1) : [];
  let start = parts.reduce((length, part) => length + part.text.length, 0);
  let definitions: string[] = [];
  let fence = '';
  const cut = (end: number) => {
    parts.push({ text: text.slice(start, end), definitions: definitions.join('\n') });
    start = end;
    definitions = [];
  };
  LANDMARK.lastIndex = start;
  for (let mark = LANDMARK.exec(text); mark !== null; mark = LANDMARK.exec(text)) {
    const { groups = {}, index } = mark;
    const end = index + mark[0].length;
    if (groups['fence'] !== undefined) fence = openFence(fence, groups);
    else if (fence === '') {
      if (groups['definition'] !== undefined) definitions.push(groups['definition']);
      else if (end - start >= LEAST_LENGTH) cut(end);
    }
  }
  cut(text.length);
  return {
    text,
    parts,
    definitions: parts
      .map((part) => part.definitions)
      .filter(Boolean)
      .join('\n'),
  };
}
