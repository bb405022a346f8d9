// Lets each event in once and starts its effects. The cursor passes it when all of them are known to have happened.
import { present } from '../../../../lib/json';
import { createApplySinks } from './apply-sinks';
import { isPast, leavesGap } from './model/engine-run';
import type { EngineRun } from './model/engine-run';
import type { EventPolicy } from './model/event-policy';
import { sinkSelection } from './model/event-sink';
import type { EventFrame, EventSinks } from './model/event-sink';
import type { LedgerBook } from './model/ledger-book';
import { createEntry } from './model/ledger-entry';
import type { ReadFrame } from './model/read-frame';
import type { RealtimeFrame } from './model/realtime-frame';
import type { Resyncs } from './resyncs';

interface AdmitEventsDeps {
  readonly scope: string;
  readonly sinks: EventSinks;
  readonly policy: EventPolicy;
  readonly run: EngineRun;
  readonly book: LedgerBook;
  readonly resyncs: Resyncs;
}

const settled = Promise.resolve();

export function createAdmitEvents({ scope, sinks, policy, run, book, resyncs }: AdmitEventsDeps) {
  const sinksOf = sinkSelection(sinks);

  const applySinks = createApplySinks({
    retries: policy.idempotentSinkRetries,
    failed({ identity }) {
      resyncs.request('sink_failed', identity.seq);
    },
    ended(entry) {
      if (entry.isDropped || !entry.sinks.every(({ id }) => entry.receipts.get(id) === 'success')) return;
      entry.complete = true;
      book.commit(run);
    },
  });

  const admit = (key: string, frame: EventFrame, { seq, bytes }: ReadFrame, connectionGeneration: number): Promise<void> => {
    const selected = sinksOf(frame);
    const hasRoom =
      book.pending.size < policy.maxPending &&
      book.slots + (selected?.length ?? 0) <= policy.maxReceipts &&
      book.pendingBytes + bytes <= policy.maxPendingBytes;
    if (selected === undefined || !hasRoom) {
      resyncs.lose(selected === undefined ? 'invalid_frame' : 'capacity', seq);
      return settled;
    }
    const identity = { scope, boot: run.boot, connectionGeneration, ordinal: book.nextOrdinal(), ...present({ seq }) };
    const entry = createEntry(key, bytes, frame, selected, identity);
    book.add(entry);
    applySinks(entry);
    return entry.running ?? settled;
  };

  /** Settles when the event's effects have ended. */
  return (frame: RealtimeFrame, read: ReadFrame, connectionGeneration: number): Promise<void> => {
    const { envelope, seq } = read;
    if (seq === undefined && (run.boot === null || envelope.type !== 'queue.snapshot')) {
      run.resumable = false;
      run.unsequencedSeen = true;
    }
    if (seq !== undefined && isPast(run, seq)) return settled;
    const key = seq === undefined ? `${connectionGeneration}:unsequenced:${book.nextOrdinal()}` : `${run.boot ?? 'legacy'}:${seq}`;
    if (book.isolated.has(key)) {
      run.degraded = true;
      return settled;
    }
    const known = book.pending.get(key);
    if (known !== undefined) {
      if (known.hasFailed && known.running === undefined) applySinks(known);
      return known.running ?? settled;
    }
    if (policy.expectContiguous && seq !== undefined) {
      const pending = [...book.pending.values()].findLast(({ identity }) => identity.seq !== undefined);
      if (leavesGap(run, seq, pending?.identity.seq)) {
        resyncs.request('gap', seq);
        return settled;
      }
      run.contiguousHead = Math.max(run.contiguousHead ?? seq, seq);
    }
    return admit(key, { ...frame, data: envelope }, read, connectionGeneration);
  };
}
