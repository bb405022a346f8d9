// The composer's text is raw: mentions are links in it. The user sees and edits names. This file leads from one to the other.
//
//   raw      把 [泡茶计时](orvo-app://tea-timer) 改轻一点
//   display  把 泡茶计时 改轻一点
import { appMentions } from './app-mentions';
import type { Mention } from './app-mentions';
import { friendMentions } from './friend-mentions';

interface ShownMention extends Mention {
  /** Its name in the display text. */
  readonly displayStart: number;
  readonly displayEnd: number;
}

/** Where a position inside a mention goes: before it, or behind it. */
type Bias = 'start' | 'end';

interface MentionProjection {
  readonly text: string;
  readonly mentions: readonly ShownMention[];
  toRaw(display: number, bias?: Bias): number;
  toDisplay(raw: number, bias?: Bias): number;
}

/** The last answer: the same text is asked for several times with every key. */
let latest: { readonly raw: string; readonly projection: MentionProjection } | undefined;

export function projectMentionEditor(raw: string): MentionProjection {
  if (latest?.raw !== raw) latest = { raw, projection: project(raw) };
  return latest.projection;
}

function project(raw: string): MentionProjection {
  const mentions: ShownMention[] = [];
  let text = '';
  let done = 0;
  for (const mention of [...appMentions(raw), ...friendMentions(raw)].sort((a, b) => a.start - b.start)) {
    text += raw.slice(done, Math.max(done, mention.start));
    const displayStart = text.length;
    text += mention.name;
    mentions.push({ ...mention, displayStart, displayEnd: text.length });
    done = mention.end;
  }
  text += raw.slice(done);

  const clamp = (position: number, length: number) => Math.max(0, Math.min(position, length));
  return {
    text,
    mentions,
    toRaw(display, bias = 'start') {
      const position = clamp(display, text.length);
      let shift = 0;
      for (const { start, end, displayStart, displayEnd } of mentions) {
        if (position <= displayStart) break;
        if (position < displayEnd) return bias === 'start' ? start : end;
        shift = end - displayEnd;
      }
      return position + shift;
    },
    toDisplay(rawPosition, bias = 'start') {
      const position = clamp(rawPosition, raw.length);
      let shift = 0;
      for (const { start, end, displayStart, displayEnd } of mentions) {
        if (position <= start) break;
        if (position < end) return bias === 'start' ? displayStart : displayEnd;
        shift = end - displayEnd;
      }
      return position - shift;
    },
  };
}

/**
 * The raw text after its display text has become another one. A mention whose name was changed becomes plain text; writing at
 * either edge of a name leaves it alone.
 */
export function editMentionDisplay(raw: string, next: string): string {
  const { text, mentions, toRaw } = projectMentionEditor(raw);
  if (next === text) return raw;
  const { from, oldEnd, newEnd } = changeBetween(text, next);
  const touched = mentions.filter(({ displayStart, displayEnd }) =>
    from === oldEnd ? displayStart < from && from < displayEnd : from < displayEnd && displayStart < oldEnd,
  );
  const start = Math.min(from, ...touched.map(({ displayStart }) => displayStart));
  const end = Math.max(oldEnd, ...touched.map(({ displayEnd }) => displayEnd));
  const written = text.slice(start, from) + next.slice(from, newEnd) + text.slice(oldEnd, end);
  return raw.slice(0, toRaw(start)) + written + raw.slice(toRaw(end, 'end'));
}

/** The changed part: `before[from, oldEnd)` has become `after[from, newEnd)`. */
function changeBetween(before: string, after: string) {
  let from = 0;
  while (from < before.length && from < after.length && before[from] === after[from]) from++;
  let oldEnd = before.length;
  let newEnd = after.length;
  while (oldEnd > from && newEnd > from && before[oldEnd - 1] === after[newEnd - 1]) {
    oldEnd--;
    newEnd--;
  }
  return { from, oldEnd, newEnd };
}

/** Deletes the mention whose name ends (backward) or begins at the position; null when none does. */
export function deleteMentionAtBoundary(raw: string, display: number, direction: 'backward' | 'forward') {
  const mention = projectMentionEditor(raw).mentions.find(
    ({ displayStart, displayEnd }) => display === (direction === 'backward' ? displayEnd : displayStart),
  );
  if (mention === undefined) return null;
  return { source: raw.slice(0, mention.start) + raw.slice(mention.end), cursor: mention.displayStart };
}
