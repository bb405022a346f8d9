// What of a long conversation is on the page: the items in sight and some beyond, so that it costs no more than a short one. What its
// older rows are made of is not even looked at before somebody comes near them: that takes time that nobody has when it opens.
import type { ChatRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { conversationItems, NO_ITEMS, type ConversationItem } from './conversation-items';
import type { ScrollPlace } from './held-scroll';

/** How much is to stand beyond each edge; what lies further away than the second goes. */
const AHEAD = 900;
const KEPT = 2200;
/** How many join at once: each is drawn before the next frame. */
const STEP = 2;
const FIRST_ITEMS = 8;
/** Fewer join when they have more letters than this: the words of answers take the longest to draw. At first a screen is enough. */
const STEP_LETTERS = 500;
const SCREEN_LETTERS = 1500;
/** How many rows are looked at together. */
const ROWS = 40;

type Items = readonly ConversationItem[];

interface ListWindow {
  readonly rows: readonly ChatRow[];
  readonly hasTail: boolean;
  /** The first row that was looked at. */
  readonly start: number;
  readonly made: ReturnType<typeof conversationItems>;
  /** The first item on the page, and the one behind the last. */
  readonly from: number;
  readonly to: number;
}

const NOTHING: ListWindow = { rows: [], hasTail: false, start: 0, made: NO_ITEMS, from: 0, to: 0 };

export const openWindow = (rows: readonly ChatRow[], hasTail: boolean): ListWindow => withRows(NOTHING, rows, hasTail);

/** The same rows give the very same window. */
export function withRows(window: ListWindow, rows: readonly ChatRow[], hasTail: boolean): ListWindow {
  if (window.rows === rows && window.hasTail === hasTail) return window;
  const start = placeOf(window.rows.slice(window.start, window.start + ROWS), rows) ?? rows.length;
  return lookAt(window, rows, hasTail, Math.max(0, Math.min(start, rows.length - ROWS)));
}

export const toNewest = (window: ListWindow): ListWindow => ({ ...window, ...newestOf(window.made.items) });

/** The window for a reader at this place; the same one when it is right. */
export function lookAround(
  window: ListWindow,
  { above, below }: Pick<ScrollPlace, 'above' | 'below'>,
  heightOf: (item: ConversationItem) => number | undefined,
): ListWindow {
  const { rows, hasTail, start, made, from, to } = window;
  const { items } = made;
  const spaceOf = (at: number) => (items[at] && heightOf(items[at])) ?? Infinity;
  let first = above < AHEAD ? reach(items, from, -1, STEP, STEP_LETTERS) : from;
  let end = below < AHEAD ? reach(items, to, 1, STEP, STEP_LETTERS) : to;
  for (let spare = above - KEPT; first < end; first++) if ((spare -= spaceOf(first)) < 0) break;
  for (let spare = below - KEPT; end > first; end--) if ((spare -= spaceOf(end - 1)) < 0) break;
  const next = first === from && end === to ? window : { ...window, from: first, to: end };
  return first < FIRST_ITEMS && start > 0 ? lookAt(next, rows, hasTail, Math.max(0, start - ROWS)) : next;
}

/** What is on the page stays there, as far as it still exists. */
function lookAt(window: ListWindow, rows: readonly ChatRow[], hasTail: boolean, start: number): ListWindow {
  const before = window.made.items;
  const made = conversationItems(rows.slice(start), hasTail, window.made);
  const { items } = made;
  const shown = before.slice(window.from, window.to);
  const from = placeOf(shown, items);
  if (from === undefined) return { rows, hasTail, start, made, ...newestOf(items) };
  const last = shown.at(-1)?.id;
  const end = window.to === before.length ? items.length : items.findLastIndex(({ id }) => id === last) + 1;
  return { rows, hasTail, start, made, from, to: end > from ? end : Math.min(items.length, from + shown.length) };
}

/** Where they begin now. Older ones may have joined in front, or have become part of the first. */
function placeOf(known: readonly { readonly id: string }[], now: readonly { readonly id: string }[]): number | undefined {
  for (const [place, { id }] of known.entries()) {
    const found = now.findLastIndex((each) => each.id === id);
    if (found >= 0) return Math.max(0, found - place);
  }
  return undefined;
}

const newestOf = (items: Items) => ({ from: reach(items, items.length, -1, FIRST_ITEMS, SCREEN_LETTERS), to: items.length });

const lettersOf = (item: ConversationItem | undefined) => (item !== undefined && 'part' in item ? item.part.text.length : 0);

/** How far so many items lead from an edge, or those with so many letters. */
function reach(items: Items, edge: number, by: 1 | -1, most: number, letters: number): number {
  const end = by > 0 ? Math.min(items.length, edge + most) : Math.max(0, edge - most);
  let at = edge;
  for (let left = letters; at !== end && left > 0; at += by) left -= lettersOf(items[by > 0 ? at : at - 1]);
  return at;
}
