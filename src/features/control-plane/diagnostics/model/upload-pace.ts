// When the link service may be asked again after it did not take a batch.

const SECOND = 1000;
const HOUR = 3_600_000;
const DAY = 24 * HOUR;
/** The service counts its days from midnight in China. */
const TIME_ZONE = 8 * HOUR;
const FIRST_BACK_OFF = 30 * SECOND;

export const NOT_FOUND_PAUSE_MS = DAY;

/** After so many failures in a row before this one. */
export const backOffMs = (failures: number) => Math.min(HOUR, FIRST_BACK_OFF * 2 ** failures);

/** The first midnight after `now`. */
export const nextUtc8Midnight = (now: number) => (Math.floor((now + TIME_ZONE) / DAY) + 1) * DAY - TIME_ZONE;

/** How long a "Retry-After" asks to wait: in seconds or until a date. Nothing when it says nothing that can be read. */
export function parseRetryAfter(text: string | undefined, now: number): number | undefined {
  const told = text?.trim() ?? '';
  const ms = /^\d+$/.test(told) ? Number(told) * SECOND : Date.parse(told) - now;
  return Number.isNaN(ms) ? undefined : Math.min(DAY, Math.max(SECOND, ms));
}
