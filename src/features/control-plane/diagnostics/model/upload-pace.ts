// When the link service may be asked again after it did not take a batch.
import { DAY, HOUR } from '../../../../../lib/clock';
import { retryAfterMs } from '../../../../../lib/retry-after';

const SECOND = 1000;
/** The service counts its days from midnight in China. */
const TIME_ZONE = 8 * HOUR;
const FIRST_BACK_OFF = 30 * SECOND;

export const NOT_FOUND_PAUSE_MS = DAY;

/** How long to wait after a failure; `failures`: how many came right before it. */
export const backOffMs = (failures: number) => Math.min(HOUR, FIRST_BACK_OFF * 2 ** failures);

/** The first midnight after `now`. */
export const nextUtc8Midnight = (now: number) => (Math.floor((now + TIME_ZONE) / DAY) + 1) * DAY - TIME_ZONE;

/** How long a "Retry-After" asks to wait, within reason; nothing when it cannot be read. */
export function parseRetryAfter(retryAfter: string | undefined, now: number): number | undefined {
  const ms = retryAfterMs(retryAfter, now);
  return ms === undefined ? undefined : Math.min(DAY, Math.max(SECOND, ms));
}
