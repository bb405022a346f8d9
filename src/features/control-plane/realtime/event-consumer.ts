// The ledger of one stream of events. Each event is applied once, and the cursor passes it only when all its effects are known
// to have happened.
//
//   healthy ──new run, hole, broken frame, failed effect, no room──▶ degraded, a resync is asked for
//      ▲                                                                          │
//      └────────────the owner vouches for the app's state up to a cursor──────────┘
//
// Events go on being applied while a resync runs. Behind a hole the cursor waits until somebody has vouched for what is missing.
//
// This page reads frames and answers the owner. `admit-events.ts` applies events, `resyncs.ts` asks for what is missing, and both move
// the cursor by the rules of `model/engine-run.ts`.
import type { Clock } from '../../../../lib/clock';
import { isWhole, nameOr, present } from '../../../../lib/json';
import { createAdmitEvents } from './admit-events';
import { catchUp, createRun, isFarAhead, restart } from './model/engine-run';
import { eventPolicy } from './model/event-policy';
import type { EventPolicy } from './model/event-policy';
import type { EventSinks } from './model/event-sink';
import { createLedgerBook } from './model/ledger-book';
import { abandon, canBeVouchedFor, hasEffectToCome } from './model/ledger-entry';
import type { BaselineProof, Heartbeat, LedgerDiagnostics, LedgerStatus } from './model/ledger-status';
import { readFrame } from './model/read-frame';
import type { ReadFrame } from './model/read-frame';
import { isHeartbeat } from './model/realtime-frame';
import type { RealtimeFrame, ResumePoint } from './model/realtime-frame';
import type { ResyncAcknowledgement, ResyncRequest } from './model/resync';
import { SseFramer } from './model/sse-framer';
import type { SseFrame } from './model/sse-framer';
import { createResyncs } from './resyncs';

export interface EventConsumerOptions {
  readonly scope: string;
  readonly sinks: EventSinks;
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

const settled = Promise.resolve();

export function createEventConsumer({ scope, sinks, onResync, policy: given, observe, clock }: EventConsumerOptions): EventConsumer {
  if (scope === '') throw new TypeError('Event scope is required');
  const policy = eventPolicy(given);
  const framer = new SseFramer(policy.maxFrameBytes);
  const run = createRun();
  const book = createLedgerBook();
  const resyncs = createResyncs({ scope, run, book, onResync });
  const admitEvent = createAdmitEvents({ scope, sinks, policy, run, book, resyncs });
  let connectionGeneration = 0;
  let observation = 0;
  let lastUntrustedGeneration = -1;
  let lastFrameAt = 0;
  let lastHeartbeat: Heartbeat | undefined;
  let lastBaseline: BaselineProof | undefined;
  let closed = false;

  const beginRun = (reason: 'baseline' | 'boot_changed', boot: string | null, seq: number | undefined) => {
    book.dropAll();
    restart(run, boot, seq ?? 0);
    resyncs.request(reason, seq, seq);
  };

  const takeBaseline = ({ event }: RealtimeFrame, { envelope, seq }: ReadFrame) => {
    const boot = nameOr(envelope.boot, undefined);
    if (isFarAhead(run, seq)) beginRun('boot_changed', boot ?? run.boot, seq);
    else if (boot === undefined || boot === run.boot) {
      run.advertisedHead = Math.max(run.advertisedHead, seq ?? 0);
      if (boot === undefined) resyncs.request('baseline');
    } else beginRun(run.boot === null ? 'baseline' : 'boot_changed', boot, seq);
    if (policy.expectContiguous) run.contiguousHead ??= seq;
    const isProof = event !== 'checkpoint' && (isHeartbeat(event, envelope) || envelope.type === 'server.connected');
    if (isProof && boot !== undefined && boot.trim() === boot && seq !== undefined) {
      lastBaseline = { connectionGeneration, boot, seq, observation: ++observation };
    }
  };

  const takeHeartbeat = (seq: number | undefined) => {
    lastHeartbeat = { connectionGeneration, boot: run.boot, ordinal: book.nextOrdinal(), ...present({ seq }) };
    if (seq === undefined) return;
    if (isFarAhead(run, seq)) {
      beginRun('boot_changed', run.boot, seq);
      return;
    }
    run.advertisedHead = Math.max(run.advertisedHead, seq);
    const isAskedFor = run.resyncOutstanding && seq <= Math.max(run.requiredCursor, run.discardedThrough);
    if (seq > run.committedCursor && book.pending.size === 0 && !isAskedFor) resyncs.request('gap', seq);
  };

  const isIgnored = (generation: number) => closed || generation !== connectionGeneration;

  const consumer: EventConsumer = {
    acceptFrame(frame, generation = connectionGeneration) {
      if (isIgnored(generation)) return settled;
      lastFrameAt = clock.wall();
      const read = readFrame(frame, policy.maxFrameBytes);
      if (read === undefined) return settled;
      if (read.envelope !== undefined) observe?.(frame, read);
      if (read.envelope === undefined) resyncs.lose('invalid_frame', read.seq);
      else if (read.envelope.baseline === true) takeBaseline(frame, read);
      else if (read.envelope.type === 'stream.reset') {
        run.resumable = false;
        resyncs.request('stream_reset');
      } else if (isHeartbeat(frame.event, read.envelope)) takeHeartbeat(read.seq);
      // A line that says it is open tells of nothing that has happened.
      else if (read.envelope.type === 'server.connected' && read.seq === undefined) return settled;
      else if (typeof read.envelope.type !== 'string') resyncs.lose('invalid_frame', read.seq);
      else return admitEvent(frame, read, connectionGeneration);
      return settled;
    },

    async feedChunk(chunk, generation = connectionGeneration, final = false) {
      if (isIgnored(generation)) return;
      let frames: readonly SseFrame[];
      try {
        frames = framer.feed(chunk, final);
      } catch {
        framer.reset();
        resyncs.lose('invalid_frame', undefined);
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
      covered.forEach(book.drop);
      catchUp(run, cursor);
      run.degraded = run.resyncOutstanding || book.unknownSinks().length > 0;
      book.commit(run);
      book.forgetThrough(run.boot, cursor);
      return true;
    },

    startUntrustedLiveEpoch({ generation, boot }) {
      if (closed || !run.degraded || boot !== run.boot) return false;
      if (generation !== resyncs.generation || generation <= lastUntrustedGeneration) return false;
      const pending = [...book.pending.values()];
      if (pending.some(hasEffectToCome)) return false;
      lastUntrustedGeneration = generation;
      const { advertisedHead, requiredCursor, committedCursor, discardedThrough } = run;
      const open = pending.map(({ identity }) => identity.seq ?? 0);
      book.dropAll(({ complete }) => !complete);
      restart(run, boot, advertisedHead, {
        degraded: true,
        resyncOutstanding: true,
        requiredCursor,
        discardedThrough: Math.max(discardedThrough, committedCursor, requiredCursor, ...open),
        untrustedLive: true,
        resumable: false,
      });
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
      degraded: run.degraded,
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
        unknownSinks: book.unknownSinks(),
      };
    },

    close() {
      if (closed) return;
      closed = true;
      framer.reset();
      resyncs.close();
      for (const entry of book.pending.values()) if (abandon(entry)) run.degraded = true;
    },
  };
  return consumer;
}
