// Which items of a long list exist: those in sight and some beyond, so that a long conversation costs no more than a short one.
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
const STEP = 4;
export const FIRST_ITEMS = 8;

export function nextWindow(
  { from, to }: ListWindow,
  count: number,
  { above, below }: Pick<ScrollPlace, 'above' | 'below'>,
  heightOf: (index: number) => number | undefined,
): ListWindow {
  let first = above < AHEAD ? Math.max(0, from - STEP) : from;
  let end = below < AHEAD ? Math.min(count, to + STEP) : to;
  for (let spare = above - KEPT; first < end; first++) if ((spare -= heightOf(first) ?? Infinity) < 0) break;
  for (let spare = below - KEPT; end > first; end--) if ((spare -= heightOf(end - 1) ?? Infinity) < 0) break;
  return { from: first, to: end };
}
