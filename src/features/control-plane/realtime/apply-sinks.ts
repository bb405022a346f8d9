// Runs the effects of one frame, all at once, and writes down what became of each.
import type { EventSink } from './model/event-sink';
import type { LedgerEntry } from './model/ledger-entry';

interface ApplySinksDeps {
  /** How often a repeatable effect that failed runs again at once. */
  readonly retries: number;
  /** An effect has failed and does not run again by itself. */
  readonly failed: (entry: LedgerEntry) => void;
  /** Everything that was started has ended, well or not. */
  readonly ended: (entry: LedgerEntry) => void;
}

const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof value === 'object' && value !== null && 'then' in value && typeof value.then === 'function';

/** Starts what has not happened yet. What nobody wants any longer, since the frame was dropped, changes nothing more. */
export function createApplySinks({ retries, failed, ended }: ApplySinksDeps) {
  const run = (entry: LedgerEntry, sink: EventSink, retriesLeft: number): PromiseLike<void> | undefined => {
    const { receipts } = entry;
    const succeed = () => {
      if (!entry.isDropped) receipts.set(sink.id, 'success');
    };
    const fail = () => {
      if (entry.isDropped) return undefined;
      receipts.set(sink.id, 'unknown');
      entry.hasFailed = true;
      if (sink.idempotent && retriesLeft > 0) return run(entry, sink, retriesLeft - 1);
      failed(entry);
      return undefined;
    };
    receipts.set(sink.id, 'inflight');
    let result: unknown;
    try {
      result = sink.apply(entry.frame, entry.identity);
    } catch {
      return fail();
    }
    if (isPromise(result)) return result.then(succeed, fail);
    succeed();
    return undefined;
  };

  return (entry: LedgerEntry): void => {
    const running: PromiseLike<void>[] = [];
    for (const sink of entry.sinks) {
      if (entry.isDropped) return;
      const receipt = entry.receipts.get(sink.id);
      // An effect that may have happened runs again only if that does no harm.
      if (receipt === 'success' || (receipt === 'unknown' && !sink.idempotent)) continue;
      const left = run(entry, sink, retries);
      if (left !== undefined) running.push(left);
    }
    if (running.length === 0) {
      ended(entry);
      return;
    }
    entry.running = Promise.all(running).then(() => {
      entry.running = undefined;
      ended(entry);
    });
  };
}
