// A page may say as much as it likes, as long as everything else gets its turn. One that posts without pause would keep its user from
// leaving it.
import type { Clock } from '../../../lib/clock';

/** The page's own line asks 64 things at once, and waits for the answers. */
const MOST_WAITING = 128;
const WAITING_MS = 100;

/** Answers for each message of a page whether it may go on. */
export function createPageIntake({ monotonic, schedule }: Pick<Clock, 'monotonic' | 'schedule'>): () => boolean {
  let messages = 0;
  let since = 0;
  return () => {
    if (messages === 0) {
      since = monotonic();
      // Its turn comes after all messages that wait by now.
      schedule(() => {
        messages = 0;
      }, 0);
    }
    messages++;
    return messages <= MOST_WAITING || monotonic() - since <= WAITING_MS;
  };
}
