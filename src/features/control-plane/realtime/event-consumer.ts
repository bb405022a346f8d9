// The ledger of one stream of events. Each event is applied once, and the cursor passes it only when all its effects are known
// to have happened.
//
//   healthy ──new run, hole, broken frame, failed effect, no room──▶ degraded, a resync is asked for
//      ▲                                                                          │
//      └────────────the owner vouches for the app's state up to a cursor──────────┘
//
// Events go on being applied while a resync runs. Behind a hole the cursor waits until somebody has vouched for what is missing.
import type { Clock } from '../../../../lib/clock';
import { isWhole, present } from '../../../../lib/json';
import { createApplySinks } from './apply-sinks';
import { advance, leavesGap, startOfRun } from './model/engine-run';
import { eventPolicy } from './model/event-policy';
import type { EventPolicy } from './model/event-policy';
import { areSinks } from './model/event-sink';
import type { EventFrame, EventSink } from './model/event-sink';
import { createLedgerBook } from './model/ledger-book';
import { canBeVouchedFor, createEntry, unknownSinksOf } from './model/ledger-entry';
import type { LedgerEntry } from './model/ledger-entry';
import type { BaselineProof, Heartbeat, LedgerDiagnostics, LedgerStatus } from './model/ledger-status';
import { readFrame } from './model/read-frame';
import type { ReadFrame } from './model/read-frame';
import { isHeartbeat } from './model/realtime-frame';
import type { RealtimeFrame, ResumePoint } from './model/realtime-frame';
import type { ResyncAcknowledgement, ResyncReason, ResyncRequest } from './model/resync';
import { SseFramer } from './model/sse-framer';
import type { SseFrame } from './model/sse-framer';
import { createResyncTurns } from './resync-turns';

export interface EventConsumerOptions {
  readonly scope: string;
  /** The effects of each frame, or one list for all. */
  readonly sinks: readonly EventSink[] | ((frame: EventFrame) => readonly EventSink[]);
  /** Brings the state up to date by other means. The resync lasts until the result settles. */
  readonly onResync: (request: ResyncRequest) => unknown;
  readonly policy?: Partial<EventPolicy>;
  /** Sees every frame that can be read, as it arrives. */
  readonly observe?: (frame: RealtimeFrame, read: ReadFrame) => void;
  readonly clock: Pick<Clock, 'wall'>;
}

export interface EventConsumer {
  /** Takes a frame in at once; settles when its effects have ended. Never rejects. */
  acceptFrame(frame: RealtimeFrame, connectionGeneration?: number): Promise<void>;
  /** The same for a piece of the stream itself. */
  feedChunk(chunk: string | Uint8Array, connectionGeneration?: number, final?: boolean): Promise<void>;
  /** Nothing of earlier connections counts any longer. Answers from where the new one can go on. */
  beginConnection(): ResumePoint | undefined;
  /** False when the owner's word does not fit what the ledger knows; then nothing has changed. */
  acknowledgeResync(acknowledgement: ResyncAcknowledgement): boolean;
  /** For engines whose state comes without a cursor: gives up what is open and starts to count behind it. */
  startUntrustedLiveEpoch(resync: Pick<ResyncAcknowledgement, 'generation' | 'boot'>): boolean;
  /** Settles when the effects that run now have ended. */
  settledApplications(): Promise<void>;
  status(): LedgerStatus;
  /** The status and everything uncertain; looks at every frame under way. */
  diagnostics(): LedgerDiagnostics;
  close(): void;
}

/** The cursor may be ahead of a slow line, after a read; by more than this it must have believed a wrong number. */
const MOST_AHEAD = 10_000;

/** Reasons that leave a hole in the stream. */
const HOLES: ReadonlySet<ResyncReason> = new Set(['capacity', 'invalid_frame', 'gap', 'stream_reset']);
const settled = Promise.resolve();

export function createEventConsumer({ scope, sinks, onResync, policy: given, observe, clock }: EventConsumerOptions): EventConsumer {
  if (scope === '') throw new TypeError('Event scope is required');
  if (typeof sinks !== 'function' && sinks.length === 0) throw new TypeError('Static event sinks are required');
  if (typeof sinks !== 'function' && !areSinks(sinks)) throw new TypeError('Unique event sinks are required');
  const policy = eventPolicy(given);
  const framer = new SseFramer(policy.maxFrameBytes);
  const book = createLedgerBook();
  let run = startOfRun(null, 0);
  let connectionGeneration = 0;
  let ordinal = 0;
  let observation = 0;
  let degraded = false;
  let resyncOutstanding = false;
  /** Whose state the latest resync reads. That of another run helps nobody. */
  let askedBoot: string | null = null;
  let lastUntrustedGeneration = -1;
  let lastFrameAt = 0;
  let lastHeartbeat: Heartbeat | undefined;
  let lastBaseline: BaselineProof | undefined;
  let closed = false;

  const unknownSinks = () => [...new Set([...book.pending.values(), ...book.isolated.values()].flatMap(unknownSinksOf))];

  const resyncs = createResyncTurns({
    failed() {
      degraded = true;
    },
    next(reason) {
      if (!closed) requestResync(reason);
    },
  });

  const requestResync = (reason: ResyncReason, head = run.advertisedHead, baselineSequence?: number) => {
    const { requiredCursor, barrier } = run;
    degraded = true;
    resyncOutstanding = true;
    if (HOLES.has(reason)) run.barrier ??= ++ordinal;
    run.requiredCursor = Math.max(requiredCursor, run.committedCursor, head);
    const isMore = run.requiredCursor > requiredCursor || run.barrier !== barrier || run.boot !== askedBoot;
    resyncs.request(reason, isMore, () => {
      askedBoot = run.boot;
      return onResync({
        reason,
        scope,
        boot: run.boot,
        advertisedHead: run.advertisedHead,
        committedCursor: run.committedCursor,
        requiredCursor: run.requiredCursor,
        generation: resyncs.generation,
        unknownSinks: unknownSinks(),
        ...(reason === 'baseline' ? present({ baselineSequence }) : {}),
      });
    });
  };

  /** A frame is lost. Without its number nobody can say later whether it is made up for. */
  const lose = (reason: 'invalid_frame' | 'capacity', seq: number | undefined) => {
    run.unplacedFailure ||= seq === undefined;
    requestResync(reason, seq);
  };

  const commit = () => {
    for (const entry of book.pending.values()) {
      if (!entry.complete || (run.barrier !== undefined && entry.identity.ordinal >= run.barrier)) return;
      book.remove(entry);
      const { seq } = entry.identity;
      if (seq !== undefined) advance(run, seq);
    }
  };

  const applySinks = createApplySinks({
    retries: policy.idempotentSinkRetries,
    failed: ({ identity }) => {
      requestResync('sink_failed', identity.seq);
    },
    ended(entry) {
      if (entry.isDropped || !entry.sinks.every(({ id }) => entry.receipts.get(id) === 'success')) return;
      entry.complete = true;
      commit();
    },
  });

  /** Takes all frames out that are under way; what still runs of them changes nothing more. */
  const dropAll = (isIsolated: (entry: LedgerEntry) => boolean) => {
    for (const entry of book.pending.values()) {
      if (isIsolated(entry)) book.isolate(entry);
      drop(entry);
    }
  };

  const drop = (entry: LedgerEntry) => {
    book.remove(entry);
    entry.isDropped = true;
  };

  const beginRun = (boot: string | null, seq: number | undefined, reason: 'baseline' | 'boot_changed') => {
    dropAll(() => true);
    run = startOfRun(boot, seq ?? 0);
    requestResync(reason, seq, seq);
  };

  /** The events that the computer really has lie far behind the cursor: none of them would ever be heard. */
  const isBeyond = (seq = Infinity) => run.committedCursor > seq + MOST_AHEAD;

  const takeBaseline = ({ event }: RealtimeFrame, { envelope, seq }: ReadFrame) => {
    const boot = typeof envelope.boot === 'string' && envelope.boot !== '' ? envelope.boot : undefined;
    if (isBeyond(seq)) beginRun(boot ?? run.boot, seq, 'boot_changed');
    else if (boot === undefined || boot === run.boot) {
      run.advertisedHead = Math.max(run.advertisedHead, seq ?? 0);
      if (boot === undefined) requestResync('baseline');
    } else beginRun(boot, seq, run.boot === null ? 'baseline' : 'boot_changed');
    if (policy.expectContiguous) run.contiguousHead ??= seq;
    const isProof = event !== 'checkpoint' && (isHeartbeat(event, envelope) || envelope.type === 'server.connected');
    if (isProof && boot !== undefined && boot.trim() === boot && seq !== undefined) {
      lastBaseline = { connectionGeneration, boot, seq, observation: ++observation };
    }
  };

  const takeHeartbeat = (seq: number | undefined) => {
    lastHeartbeat = { connectionGeneration, boot: run.boot, ordinal: ++ordinal, ...present({ seq }) };
    if (seq === undefined) return;
    if (isBeyond(seq)) {
      beginRun(run.boot, seq, 'boot_changed');
      return;
    }
    run.advertisedHead = Math.max(run.advertisedHead, seq);
    const isAskedFor = resyncOutstanding && seq <= Math.max(run.requiredCursor, run.discardedThrough);
    if (seq > run.committedCursor && book.pending.size === 0 && !isAskedFor) requestResync('gap', seq);
  };

  const selectSinks = (frame: EventFrame): readonly EventSink[] | undefined => {
    if (typeof sinks !== 'function') return sinks;
    try {
      const selected = sinks(frame);
      return areSinks(selected) ? selected : undefined;
    } catch {
      return undefined;
    }
  };

  const takeEvent = (frame: RealtimeFrame, read: ReadFrame): Promise<void> => {
    const { envelope, seq } = read;
    if (seq === undefined && (run.boot === null || envelope.type !== 'queue.snapshot')) {
      run.resumable = false;
      run.unsequencedSeen = true;
    }
    if (seq !== undefined && seq <= Math.max(run.committedCursor, run.discardedThrough)) return settled;
    const key = seq === undefined ? `${connectionGeneration}:unsequenced:${++ordinal}` : `${run.boot ?? 'legacy'}:${seq}`;
    if (book.isolated.has(key)) {
      degraded = true;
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
        requestResync('gap', seq);
        return settled;
      }
      run.contiguousHead = Math.max(run.contiguousHead ?? seq, seq);
    }
    return admit(key, { ...frame, data: envelope }, read);
  };

  const admit = (key: string, frame: EventFrame, { seq, bytes }: ReadFrame): Promise<void> => {
    const selected = selectSinks(frame);
    const hasRoom =
      book.pending.size < policy.maxPending &&
      book.slots + (selected?.length ?? 0) <= policy.maxReceipts &&
      book.pendingBytes + bytes <= policy.maxPendingBytes;
    if (selected === undefined || !hasRoom) {
      lose(selected === undefined ? 'invalid_frame' : 'capacity', seq);
      return settled;
    }
    const identity = { scope, boot: run.boot, connectionGeneration, ordinal: ++ordinal, ...present({ seq }) };
    const entry = createEntry(key, bytes, frame, selected, identity);
    book.add(entry);
    applySinks(entry);
    return entry.running ?? settled;
  };

  const isIgnored = (generation: number) => closed || generation !== connectionGeneration;

  const consumer: EventConsumer = {
    acceptFrame(frame, generation = connectionGeneration) {
      if (isIgnored(generation)) return settled;
      lastFrameAt = clock.wall();
      const read = readFrame(frame, policy.maxFrameBytes);
      if (read === undefined) return settled;
      if (read.envelope !== undefined) observe?.(frame, read);
      if (read.envelope === undefined) lose('invalid_frame', read.seq);
      else if (read.envelope.baseline === true) takeBaseline(frame, read);
      else if (read.envelope.type === 'stream.reset') {
        run.resumable = false;
        requestResync('stream_reset');
      } else if (isHeartbeat(frame.event, read.envelope)) takeHeartbeat(read.seq);
      else if (typeof read.envelope.type !== 'string') lose('invalid_frame', read.seq);
      else return takeEvent(frame, read);
      return settled;
    },

    async feedChunk(chunk, generation = connectionGeneration, final = false) {
      if (isIgnored(generation)) return;
      let frames: readonly SseFrame[];
      try {
        frames = framer.feed(chunk, final);
      } catch {
        framer.reset();
        lose('invalid_frame', undefined);
        return;
      }
      await Promise.all(frames.map((frame) => consumer.acceptFrame(frame, generation)));
    },

    beginConnection() {
      if (closed) return undefined;
      connectionGeneration++;
      run.contiguousHead = policy.expectContiguous && run.sequenceSeen ? run.committedCursor : undefined;
      lastHeartbeat = undefined;
      lastBaseline = undefined;
      framer.reset();
      const { boot, committedCursor, resumable } = run;
      return resumable && boot !== null && committedCursor > 0 ? { boot, lastSeq: committedCursor } : undefined;
    },

    acknowledgeResync({ generation, boot, cursor, complete }) {
      if (closed || !complete || generation !== resyncs.generation || boot !== run.boot) return false;
      if (!isWhole(cursor) || cursor < run.committedCursor) return false;
      const covered = [...book.pending.values()].filter(({ identity }) => identity.seq !== undefined && identity.seq <= cursor);
      if (!covered.every(canBeVouchedFor)) return false;
      covered.forEach(drop);
      run.committedCursor = cursor;
      run.sequenceSeen = true;
      resyncOutstanding = run.unplacedFailure || cursor < run.requiredCursor;
      degraded = resyncOutstanding || unknownSinks().length > 0;
      run.resumable = !run.untrustedLive || !resyncOutstanding;
      if (!resyncOutstanding) {
        run.untrustedLive = false;
        run.barrier = undefined;
      }
      commit();
      for (const record of book.isolated.values()) {
        const isCovered = record.boot !== run.boot || (record.seq !== undefined && record.seq <= cursor);
        if (isCovered && unknownSinksOf(record).length === 0) book.forget(record.key);
      }
      return true;
    },

    startUntrustedLiveEpoch({ generation, boot }) {
      if (closed || !degraded || boot !== run.boot) return false;
      if (generation !== resyncs.generation || generation <= lastUntrustedGeneration) return false;
      const pending = [...book.pending.values()];
      if (pending.some(({ sinks: own, receipts }) => own.some(({ id, idempotent }) => !idempotent && !receipts.has(id)))) return false;
      lastUntrustedGeneration = generation;
      const open = pending.map(({ identity }) => identity.seq ?? 0);
      const discardedThrough = Math.max(run.discardedThrough, run.committedCursor, run.requiredCursor, ...open);
      dropAll(({ complete }) => !complete);
      run = {
        ...startOfRun(run.boot, run.advertisedHead),
        requiredCursor: run.requiredCursor,
        discardedThrough,
        untrustedLive: true,
        resumable: false,
      };
      resyncOutstanding = true;
      degraded = true;
      consumer.beginConnection();
      return true;
    },

    async settledApplications() {
      await settled;
      await Promise.all(Array.from(book.pending.values()).flatMap(({ running }) => running ?? []));
    },

    status: () => ({
      scope,
      boot: run.boot,
      advertisedHead: run.advertisedHead,
      committedCursor: run.committedCursor,
      connectionGeneration,
      resyncGeneration: resyncs.generation,
      degraded,
      untrustedLive: run.untrustedLive,
      discardedThrough: run.discardedThrough,
      lastFrameAt,
      pending: book.pending.size,
      pendingBytes: book.pendingBytes,
      ...present({ admissionBarrierOrdinal: run.barrier, lastHeartbeat, lastBaseline }),
    }),

    diagnostics() {
      const isolated = [...book.isolated.values()];
      return {
        ...consumer.status(),
        receipts: [...book.pending.values(), ...isolated].reduce((sum, { receipts }) => sum + receipts.size, 0),
        isolatedReceipts: isolated.map(({ receipts, ...record }) => ({ ...record, sinks: [...receipts] })),
        unknownSinks: unknownSinks(),
      };
    },

    close() {
      if (closed) return;
      closed = true;
      framer.reset();
      for (const entry of book.pending.values()) {
        const { receipts } = entry;
        for (const { id, idempotent } of entry.sinks) {
          if (idempotent || receipts.get(id) !== 'inflight') continue;
          receipts.set(id, 'unknown');
          degraded = true;
        }
        entry.isDropped = true;
      }
    },
  };
  return consumer;
}
