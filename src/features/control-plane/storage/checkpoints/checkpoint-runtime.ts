// One runtime generation's checkpoints: it writes the facts that keep the app in step with a computer, and holds the proofs
// that they still are the stored ones.
//
// There are two proofs: the newest publication, and the newest event up to which everything is on disk. Both are given back when
// they are replaced, when the reads that they belong to are cancelled, and at the end.
import type { Clock } from '../../../../../lib/clock';
import { runAll } from '../../../../../lib/scope';
import { controlFactProtection } from '../model/checkpoint-selections';
import type { ProtectionState } from '../model/checkpoint-selections';
import { createReadCutPublication, sameReadCutContext, sameReadCutIdentity } from '../model/read-cut';
import type { ReadCutContext, ReadCutPublication } from '../model/read-cut';
import type { SnapshotChange, SnapshotCommitOptions, SnapshotReceipt } from '../model/snapshot-change';
import { controlSnapshotOwner } from '../model/snapshot-format';
import type { SnapshotCursor, SnapshotManifest } from '../model/snapshot-format';
import type { SnapshotCheckpointStore } from '../snapshots/snapshot-checkpoint-store';
import { createCheckpointCoalescer } from './checkpoint-coalescer';
import type { CheckpointCoalescer } from './checkpoint-coalescer';
import { createCheckpointPersistence } from './checkpoint-persistence';
import type { CheckpointPersistence } from './checkpoint-persistence';
import { createEventFacts } from './event-facts';
import type { EventFacts } from './event-facts';

interface CheckpointRuntimeDeps {
  readonly store: SnapshotCheckpointStore;
  readonly clock: Pick<Clock, 'schedule'>;
  /** The reads of the moment; its signal aborts when they are cancelled. */
  readonly currentReadEpoch: () => { readonly signal: AbortSignal };
  readonly captureReadCutContext: () => ReadCutContext | null;
  readonly protection: () => ProtectionState;
}

/** Proves that everything up to an event is on disk. */
export interface CursorReceipt {
  readonly owner: string;
  readonly checkpoint: SnapshotReceipt;
  readonly cursor: SnapshotCursor;
}

export interface PublishResult {
  readonly manifest: SnapshotManifest;
  /** Comes with one hold, which belongs to the caller. */
  readonly receipt: SnapshotReceipt;
  readonly publication: ReadCutPublication | null;
  readonly publicationCurrent: boolean;
}

export type PublicationObserver = (publication: ReadCutPublication, context: ReadCutContext) => void;

export interface CheckpointRuntime extends EventFacts, Pick<CheckpointCoalescer<CursorReceipt | null>, 'enqueue' | 'flush'> {
  /** All that must stay the same for what is on disk to count as the present state; null while no events are applied. */
  readonly context: () => ReadCutContext | null;
  readonly persistence: CheckpointPersistence;
  readonly load: CheckpointPersistence['loadControl'];
  readonly loadAll: CheckpointPersistence['loadControls'];
  readonly save: CheckpointPersistence['saveControl'];
  readonly commit: CheckpointPersistence['commitControl'];
  /** With `identityOnly`, a resync during the commit still leaves a publication. */
  publish(
    owner: string,
    updates: readonly SnapshotChange[],
    options?: SnapshotCommitOptions,
    identityOnly?: boolean,
  ): Promise<PublishResult>;
  /** Settles when nothing of the owner is on its way to disk. */
  settle(owner: string): Promise<void>;
  protectFacts(): void;
  protectOwners(owners: readonly string[]): void;
  /** Ties the proofs to the reads of the moment. */
  watchEpoch(): void;
  releaseProofs(): void;
  /** Lets go of all proofs at once; the result gives their receipts back. */
  detachProofs(): () => void;
  publication(): ReadCutPublication | null;
  cursorReceipt(): CursorReceipt | null;
  observePublications(observer: PublicationObserver): () => void;
  clearReadPublication(): void;
  clearPublicationIf(receipt: SnapshotReceipt): void;
  readonly releaseReceipt: SnapshotCheckpointStore['releaseReceipt'];
  readonly validReceipt: SnapshotCheckpointStore['isReceiptCurrent'];
  dispose(): void;
}

export function createCheckpointRuntime(deps: CheckpointRuntimeDeps): CheckpointRuntime {
  const { store, clock, currentReadEpoch, captureReadCutContext, protection } = deps;
  const persistence = createCheckpointPersistence(store);
  const factProtection = persistence.registerProtection();
  const ownerProtection = persistence.registerProtection();
  const publicationSlot = persistence.createReceiptSlot(({ receipt }: ReadCutPublication) => receipt);
  const cursorSlot = persistence.createReceiptSlot(({ checkpoint }: CursorReceipt) => checkpoint);
  const observers = new Set<{ readonly tell: PublicationObserver }>();
  const publishing = new Map<Promise<unknown>, string>();
  let watch: { readonly signal: AbortSignal; readonly stop: () => void } | undefined;
  let disposed = false;

  const watchEpoch = () => {
    const { signal } = currentReadEpoch();
    if (disposed || watch?.signal === signal) return;
    watch?.stop();
    const cancel = () => {
      if (watch?.signal === signal) releaseProofs();
    };
    signal.addEventListener('abort', cancel, { once: true });
    const stop = () => {
      signal.removeEventListener('abort', cancel);
    };
    watch = { signal, stop };
  };

  const detachProofs = () => {
    const stopWatching = watch?.stop ?? (() => undefined);
    watch = undefined;
    const releases = [stopWatching, publicationSlot.detach(), cursorSlot.detach()];
    return () => {
      runAll(releases.splice(0), 'checkpoint_proof_release_failed');
    };
  };

  const releaseProofs = () => {
    detachProofs()();
  };

  const publishNow = async (
    owner: string,
    updates: readonly SnapshotChange[],
    options: SnapshotCommitOptions,
    isSame: typeof sameReadCutContext,
  ): Promise<PublishResult> => {
    const before = captureReadCutContext();
    const { manifest, receipt } = await store.commitWithReceipt(controlSnapshotOwner(owner), updates, { ...options, retain: updates });
    const after = disposed ? null : captureReadCutContext();
    if (before === null || after === null) return { manifest, receipt, publication: null, publicationCurrent: false };

    const held = publicationSlot.current();
    const publication = isSame(before, after) ? createReadCutPublication(before, receipt, held) : null;
    const isOvertaken = held !== null && sameReadCutIdentity(held.context, before) && held.receipt.version > receipt.version;
    if (publication !== null && !isOvertaken) {
      publicationSlot.replace(publication);
      watchEpoch();
    }
    for (const { tell } of Array.from(observers)) {
      try {
        tell(publication ?? createReadCutPublication(before, receipt, null), after);
      } catch {
        // What an observer makes of it is no matter of the commit.
      }
    }
    return { manifest, receipt, publication, publicationCurrent: publication !== null && publicationSlot.current() === publication };
  };

  const publish: CheckpointRuntime['publish'] = async (owner, updates, options = {}, identityOnly = false) => {
    const work = publishNow(owner, updates, options, identityOnly ? sameReadCutIdentity : sameReadCutContext);
    publishing.set(work, owner);
    try {
      return await work;
    } finally {
      publishing.delete(work);
    }
  };

  const coalescer = createCheckpointCoalescer<CursorReceipt | null>({
    clock,
    async commit(owner, updates, options) {
      const { manifest, receipt, publication } = await publish(owner, updates, options);
      try {
        const { cursor } = manifest;
        const isProven = publication !== null && cursor !== undefined && store.isReceiptCurrent(receipt, manifest.ownerKey, [], cursor);
        const proof = isProven ? { owner, checkpoint: receipt, cursor } : null;
        const held = cursorSlot.current();
        const isOvertaken = held !== null && held.checkpoint.version > receipt.version;
        return publication === null || isOvertaken ? proof : cursorSlot.replace(proof);
      } finally {
        store.releaseReceipt(receipt);
      }
    },
  });

  return {
    ...createEventFacts(),
    context: captureReadCutContext,
    persistence,
    load: persistence.loadControl,
    loadAll: persistence.loadControls,
    save: persistence.saveControl,
    commit: persistence.commitControl,
    publish,
    enqueue: coalescer.enqueue,
    flush: coalescer.flush,
    async settle(owner) {
      const own = Array.from(publishing).flatMap(([work, publisher]) => (publisher === owner ? [work] : []));
      await Promise.allSettled([...own, store.settledOwner(controlSnapshotOwner(owner))]);
    },
    protectFacts() {
      factProtection.replace({ entries: controlFactProtection(protection()) });
    },
    protectOwners(owners) {
      ownerProtection.replace({ owners });
    },
    watchEpoch,
    releaseProofs,
    detachProofs,
    publication: publicationSlot.current,
    cursorReceipt: cursorSlot.current,
    observePublications(tell) {
      const observer = { tell };
      observers.add(observer);
      return () => {
        observers.delete(observer);
      };
    },
    clearReadPublication: publicationSlot.clear,
    clearPublicationIf(receipt) {
      if (publicationSlot.current()?.receipt === receipt) publicationSlot.clear();
    },
    releaseReceipt: store.releaseReceipt,
    validReceipt: store.isReceiptCurrent,
    dispose() {
      if (disposed) return;
      disposed = true;
      observers.clear();
      runAll([coalescer.dispose, releaseProofs, persistence.dispose], 'checkpoint_runtime_dispose_failed');
    },
  };
}
