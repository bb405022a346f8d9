// Watches a stream while its data is handed to the cursor: tells when the connection has proven alive, and has the cursor
// written down once everything before it is on disk.
import { sameCursor } from '../storage/model/snapshot-format';
import type { SnapshotCursor } from '../storage/model/snapshot-format';
import type { CheckpointRequest } from '../storage/checkpoints/checkpoint-coalescer';
import type { CursorReceipt } from '../storage/checkpoints/checkpoint-runtime';
import type { RealtimeCursor } from './realtime-cursor';

interface RealtimeObservationOptions<Context> {
  readonly cursor: RealtimeCursor;
  /** Whether the stream is still the one that is listened to. */
  readonly current: () => boolean;
  /** The connection that the stream's data is offered on. */
  readonly generation: () => number;
  readonly modern: () => boolean;
  /** The engine has shown a sign of life on this connection. */
  readonly validated: () => void;
  readonly accepted: () => void;
  readonly observeReadiness: () => void;
  readonly owner: () => string | null;
  /** All that must stay the same for a written cursor to remain true. */
  readonly context: (owner: string) => Context;
  readonly sameContext: (a: Context, b: Context) => boolean;
  /** Settles when nothing of the owner is on its way to disk. */
  readonly settlePublications: (owner: string) => Promise<void>;
  readonly cursorReceipt: () => CursorReceipt | null;
  readonly validReceipt: (receipt: CursorReceipt, owner: string) => boolean;
  readonly enqueue: (request: CheckpointRequest) => Promise<CursorReceipt | null>;
  readonly progress: () => void;
  readonly persistenceFailed: (error: unknown) => void;
}

/** Wraps each hand-over of a stream's data; the result settles when its bookkeeping is done. */
export type ObserveRealtime = (accept: () => Promise<void>) => Promise<void>;

export function createRealtimeObservation<Context>(options: RealtimeObservationOptions<Context>): ObserveRealtime {
  const { cursor, current, owner, context, sameContext } = options;
  let lastPersisted: { readonly context: Context; readonly receipt: CursorReceipt } | undefined;

  /** Answers a check that reports the first sign of life since now. */
  const watchForProof = (generation: number) => {
    const before = cursor.consumer.status();
    let isReported = false;
    return () => {
      const { connectionGeneration, lastHeartbeat, lastBaseline } = cursor.consumer.status();
      if (isReported || connectionGeneration !== generation || !current()) return;
      const isNewBeat = lastHeartbeat !== undefined && lastHeartbeat.ordinal !== before.lastHeartbeat?.ordinal;
      const isNewBaseline = lastBaseline !== undefined && lastBaseline.observation !== before.lastBaseline?.observation;
      if (!isNewBeat && !isNewBaseline) return;
      isReported = true;
      options.validated();
    };
  };

  const persist = async (ownerKey: string, boot: string, order: number, before: Context) => {
    let captured: SnapshotCursor | undefined;
    const isOwn = () => current() && owner() === ownerKey && cursor.boot === boot && !cursor.consumer.status().degraded;
    const request: CheckpointRequest = {
      owner: ownerKey,
      key: `consumed-cursor:${boot}`,
      order,
      current: isOwn,
      capture() {
        captured = { boot, seq: cursor.seq, scope: cursor.scope };
        return { updates: [], cursor: captured };
      },
    };
    const receipt = await options.enqueue(request);
    const isTrue =
      receipt !== null &&
      captured !== undefined &&
      isOwn() &&
      receipt.owner === ownerKey &&
      options.validReceipt(receipt, ownerKey) &&
      sameContext(before, context(ownerKey)) &&
      sameCursor(receipt.cursor, captured) &&
      cursor.seq === captured.seq;
    if (isTrue) lastPersisted = { context: before, receipt };
  };

  return async (accept) => {
    const generation = options.generation();
    const reportProof = watchForProof(generation);
    const accepting = accept();
    reportProof();
    await accepting;
    reportProof();

    const { boot, degraded, committedCursor, connectionGeneration } = cursor.consumer.status();
    if (!options.modern() || !current() || connectionGeneration !== generation) return;
    options.accepted();
    options.observeReadiness();
    const ownerKey = owner();
    if (ownerKey === null || boot === null || degraded || committedCursor === 0) return;
    const before = context(ownerKey);
    await options.settlePublications(ownerKey);
    if (!current() || !sameContext(before, context(ownerKey))) return;

    const isPersisted =
      lastPersisted !== undefined &&
      lastPersisted.receipt === options.cursorReceipt() &&
      options.validReceipt(lastPersisted.receipt, ownerKey) &&
      sameContext(lastPersisted.context, before) &&
      sameCursor(lastPersisted.receipt.cursor, { boot, scope: cursor.scope, seq: committedCursor });
    if (!isPersisted) persist(ownerKey, boot, committedCursor, before).catch(options.persistenceFailed);
    options.progress();
  };
}
