// In the composer's raw text mentions are links. The user sees and edits names. This file translates between the two.
//
//   raw      把 [泡茶计时](orvo-app://tea-timer) 改轻一点
//   display  把 泡茶计时 改轻一点
import { appMentions } from './app-mentions';
import type { Mention } from './app-mentions';
import { friendMentions } from './friend-mentions';
import { changeBetween } from './text-change';

interface ShownMention extends Mention {
  /** Its name in the display text. */
  readonly displayStart: number;
  readonly displayEnd: number;
}

/** Where a position inside a mention goes: before it, or behind it. */
type Bias = 'start' | 'end';

export interface MentionProjection {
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
export const editMentionDisplay = (raw: string, next: string): string => replaceDisplay(raw, next).text;

/** With the position behind what was written. */
function replaceDisplay(raw: string, next: string): { readonly text: string; readonly cursor: number } {
  const { text, mentions, toRaw } = projectMentionEditor(raw);
  const { from, oldEnd, newEnd } = changeBetween(text, next);
  const touched = mentions.filter(({ displayStart, displayEnd }) =>
    from === oldEnd ? displayStart < from && from < displayEnd : from < displayEnd && displayStart < oldEnd,
  );
  const start = Math.min(from, ...touched.map(({ displayStart }) => displayStart));
  const end = Math.max(oldEnd, ...touched.map(({ displayEnd }) => displayEnd));
  const before = raw.slice(0, toRaw(start)) + text.slice(start, from) + next.slice(from, newEnd);
  return { text: before + text.slice(oldEnd, end) + raw.slice(toRaw(end, 'end')), cursor: before.length };
}

interface MentionEdit {
  readonly text: string;
  readonly cursor: number;
  /** The input shows something else than the user has left in it. */
  readonly isOther: boolean;
}

/** What a key, a paste or an input method has made of the raw text. Deleting the edge of a name deletes its mention whole. */
export function readMentionEdit(raw: string, next: string): MentionEdit {
  const { text: before, mentions } = projectMentionEditor(raw);
  const lacks = (at: number) => before.slice(0, at) + before.slice(at + 1) === next;
  const deleted =
    next.length === before.length - 1
      ? mentions.find(({ displayStart, displayEnd }) => lacks(displayEnd - 1) || lacks(displayStart))
      : undefined;
  if (deleted !== undefined) return { text: raw.slice(0, deleted.start) + raw.slice(deleted.end), cursor: deleted.start, isOther: true };
  const edited = replaceDisplay(raw, next);
  return { ...edited, isOther: projectMentionEditor(edited.text).text !== next };
}

/** What was added, as an on-screen keyboard adds a character; empty when anything was replaced or deleted. */
export function typedSign(raw: string, next: string): string {
  const { text } = projectMentionEditor(raw);
  const { from, oldEnd, newEnd } = changeBetween(text, next);
  return oldEnd === from ? next.slice(from, newEnd) : '';
}

/** The mention whose name ends (backward) or begins at the position, as a key would delete it. */
export const mentionAtBoundary = (raw: string, display: number, direction: 'backward' | 'forward') =>
  projectMentionEditor(raw).mentions.find(
    ({ displayStart, displayEnd }) => display === (direction === 'backward' ? displayEnd : displayStart),
  );

/** Null when the position is at the edge of no mention. */
export function deleteMentionAtBoundary(raw: string, display: number, direction: 'backward' | 'forward') {
  const mention = mentionAtBoundary(raw, display, direction);
  if (mention === undefined) return null;
  return { source: raw.slice(0, mention.start) + raw.slice(mention.end), cursor: mention.displayStart };
}
