// One resync at a time. Of those that are asked for meanwhile the most urgent waits, and what runs can no longer be acknowledged.
import { RESYNC_PRIORITY } from './model/resync';
import type { ResyncReason } from './model/resync';

/** What a running resync cannot have taken into account. */
const ALWAYS_NEWS: ReadonlySet<ResyncReason> = new Set(['boot_changed', 'stream_reset', 'invalid_frame', 'sink_failed']);

interface ResyncTurnsDeps {
  readonly failed: () => void;
  /** The running one has ended, and this reason has waited for it. */
  readonly next: (reason: ResyncReason) => void;
}

export function createResyncTurns({ failed, next }: ResyncTurnsDeps) {
  let generation = 0;
  let running: ResyncReason | undefined;
  let waiting: ResyncReason | undefined;

  const run = async (begin: () => unknown) => {
    try {
      await begin();
    } catch {
      failed();
    }
    running = undefined;
    const reason = waiting;
    waiting = undefined;
    if (reason !== undefined) next(reason);
  };

  return {
    /** Only the latest may be acknowledged. */
    get generation() {
      return generation;
    },
    /** `isMore`: the owner has to bring more than it was asked for so far. */
    request(reason: ResyncReason, isMore: boolean, begin: () => unknown) {
      if (running === undefined) {
        generation++;
        running = reason;
        void run(begin);
      } else if (isMore || ALWAYS_NEWS.has(reason) || (running === 'baseline' && reason !== 'baseline')) {
        generation++;
        if (waiting === undefined || RESYNC_PRIORITY[reason] >= RESYNC_PRIORITY[waiting]) waiting = reason;
      }
    },
  };
}
