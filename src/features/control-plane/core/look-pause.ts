import { MINUTE } from '../../../../lib/clock';

const FIRST_MS = 2000;
/** In the first minute somebody may be looking on. */
const LONGEST_AT_FIRST_MS = 5000;
/** Five minutes, with all that follows. */
const LONGEST_MS = 5 * MINUTE - 10_000;

/** How long to wait before the next look for something that comes back by itself, and has been missing for `missingMs`. */
export const lookPause = (missingMs: number): number =>
  Math.min(missingMs < MINUTE ? LONGEST_AT_FIRST_MS : LONGEST_MS, FIRST_MS + missingMs);
