// Asks the owner to bring the state up to date by other means: one resync at a time. When other reasons come up meanwhile, the one that
// runs can no longer be acknowledged, and another follows for the most urgent of them.
import { present } from '../../../../lib/json';
import { fallBehind } from './model/engine-run';
import type { EngineRun } from './model/engine-run';
import type { LedgerBook } from './model/ledger-book';
import { RESYNC_PRIORITY } from './model/resync';
import type { ResyncReason, ResyncRequest } from './model/resync';

/** What a running resync cannot have taken into account. */
const ALWAYS_NEWS: ReadonlySet<ResyncReason> = new Set(['boot_changed', 'stream_reset', 'invalid_frame', 'sink_failed']);

interface ResyncsDeps {
  readonly scope: string;
  readonly run: EngineRun;
  readonly book: LedgerBook;
  readonly onResync: (request: ResyncRequest) => unknown;
}

export type Resyncs = ReturnType<typeof createResyncs>;

export function createResyncs({ scope, run, book, onResync }: ResyncsDeps) {
  let generation = 0;
  let running: { readonly reason: ResyncReason; readonly boot: string | null } | undefined;
  let waiting: ResyncReason | undefined;

  const begin = async (reason: ResyncReason, baselineSequence: number | undefined) => {
    const { boot, advertisedHead, committedCursor, requiredCursor } = run;
    generation++;
    running = { reason, boot };
    try {
      await onResync({
        reason,
        scope,
        boot,
        advertisedHead,
        committedCursor,
        requiredCursor,
        generation,
        unknownSinks: book.unknownSinks(),
        ...(reason === 'baseline' ? present({ baselineSequence }) : {}),
      });
    } catch {
      run.degraded = true;
    }
    running = undefined;
    const next = waiting;
    waiting = undefined;
    if (next !== undefined) request(next);
  };

  /** The owner has to bring the state up to `head` at least. */
  const request = (reason: ResyncReason, head = run.advertisedHead, baselineSequence?: number) => {
    const isMore = fallBehind(run, reason, head, book.nextOrdinal);
    if (running === undefined) {
      void begin(reason, baselineSequence);
      return;
    }
    // The state of another run helps nobody.
    const isNews =
      isMore || running.boot !== run.boot || ALWAYS_NEWS.has(reason) || (running.reason === 'baseline' && reason !== 'baseline');
    if (!isNews) return;
    generation++;
    if (waiting === undefined || RESYNC_PRIORITY[reason] >= RESYNC_PRIORITY[waiting]) waiting = reason;
  };

  return {
    /** Only the latest may be acknowledged. */
    get generation() {
      return generation;
    },
    request,
    /** A frame is lost. Without its number nobody can say later whether it is made up for. */
    lose(reason: 'invalid_frame' | 'capacity', seq: number | undefined) {
      run.unplacedFailure ||= seq === undefined;
      request(reason, seq);
    },
    /** What waits is never asked for. */
    close() {
      waiting = undefined;
    },
  };
}
