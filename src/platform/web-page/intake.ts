// A page may say as much as it likes, as long as everything else gets its turn. One that posts without pause would keep its user from
// leaving it.
import type { Clock } from '../../../lib/clock';

/** Why such a page is ended. */
export const PAGE_FLOOD = 'page_flood';

/** A mini app's own line asks 64 things at once, and waits for the answers. */
const MOST_WAITING = 128;
const WAITING_MS = 100;
/** A text of so many letters counts as one message more. */
const LONG = 1_048_576;

/** Answers for each message, by its length, whether the page may go on. */
export function createIntake({ monotonic, schedule }: Pick<Clock, 'monotonic' | 'schedule'>): (length: number) => boolean {
  let messages = 0;
  let since = 0;
  return (length) => {
    if (messages === 0) {
      since = monotonic();
      // Its turn comes after all messages that wait by now.
      schedule(() => {
        messages = 0;
      }, 0);
    }
    messages += 1 + length / LONG;
    return messages <= MOST_WAITING || monotonic() - since <= WAITING_MS;
  };
}
