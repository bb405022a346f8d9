// Which items of a long list exist: those in sight and some beyond, so that a long conversation costs no more than a short one.
import type { ConversationItem } from './conversation-items';
import type { ScrollPlace } from './held-scroll';

/** The first item that exists, and the one behind the last. */
interface ListWindow {
  readonly from: number;
  readonly to: number;
}

/** So much is to stand beyond each edge; what lies further away than the second goes. */
const AHEAD = 900;
const KEPT = 2200;
/** So many join at once: each is drawn before the next frame. */
const STEP = 2;
export const FIRST_ITEMS = 8;
/** Or less, as the words of answers take the longest to draw. Some fill a screen, and nobody waits for more when a conversation opens. */
const STEP_LETTERS = 500;
const SCREEN_LETTERS = 1500;

type Items = readonly ConversationItem[];

const lettersOf = (item: ConversationItem | undefined) => (item !== undefined && 'part' in item ? item.part.text.length : 0);

/** How far so many items lead from an edge, or those with so many letters. */
function reach(items: Items, edge: number, by: 1 | -1, most: number, letters: number): number {
  const end = by > 0 ? Math.min(items.length, edge + most) : Math.max(0, edge - most);
  let at = edge;
  for (let left = letters; at !== end && left > 0; at += by) left -= lettersOf(items[by > 0 ? at : at - 1]);
  return at;
}

export const firstScreen = (items: Items): number => reach(items, items.length, -1, FIRST_ITEMS, SCREEN_LETTERS);

export function nextWindow(
  { from, to }: ListWindow,
  items: Items,
  { above, below }: Pick<ScrollPlace, 'above' | 'below'>,
  heightOf: (index: number) => number | undefined,
): ListWindow {
  let first = above < AHEAD ? reach(items, from, -1, STEP, STEP_LETTERS) : from;
  let end = below < AHEAD ? reach(items, to, 1, STEP, STEP_LETTERS) : to;
  for (let spare = above - KEPT; first < end; first++) if ((spare -= heightOf(first) ?? Infinity) < 0) break;
  for (let spare = below - KEPT; end > first; end--) if ((spare -= heightOf(end - 1) ?? Infinity) < 0) break;
  return { from: first, to: end };
}
