// Saved facts, grouped by owner, so that the app shows them at once after a restart and never shows one owner's under another.
//
// The facts of one owner form a checkpoint. A load hands out what is wanted of it only when all of that was found whole; a commit
// replaces it in one step. All owners together stay within the limits.
import type { Clock } from '../../../../../lib/clock';
import type { Random } from '../../../../../lib/random';
import type { ProtectedEntry } from '../model/checkpoint-selections';
import { checkIdentity, entryIdOf, protectedEntryIdOf, SCHEMA, SNAPSHOT_LIMITS, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotFact, SnapshotLimits, SnapshotManifest, SnapshotSelection } from '../model/snapshot-format';
import { createSnapshotCheckpointObservation } from './checkpoint-observation';
import type { CheckpointObservationRecord, CheckpointObserver } from './checkpoint-observation';
import { createSnapshotCleaner } from './snapshot-cleaner';
import { createSnapshotCommitter } from './snapshot-committer';
import type { SnapshotCommitter } from './snapshot-committer';
import { coordinatorOf } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';
import { checkSignal, createSnapshotReader } from './snapshot-reader';
import { createSnapshotReceipts } from './snapshot-receipts';
import type { SnapshotReceipts } from './snapshot-receipts';

interface SnapshotStoreDeps {
  /** Stores on the same object respect each other's holds and protections. */
  readonly io: SnapshotIO;
  readonly clock: Clock;
  readonly random: Random;
  readonly limits?: SnapshotLimits;
  readonly observer?: CheckpointObserver | undefined;
}

interface LoadOptions {
  readonly signal?: AbortSignal;
}

interface CheckpointContents {
  readonly checkpoint: SnapshotManifest;
  /** The wanted facts that exist, in the checkpoint's order. */
  readonly snapshots: readonly SnapshotFact[];
}

interface Protection {
  /** Protects these entries instead of those before. Does nothing once it is released. Fails for an invalid entry, and changes nothing. */
  replace(entries: readonly ProtectedEntry[]): void;
  release(): void;
}

export interface SnapshotCheckpointStore extends SnapshotCommitter, Omit<SnapshotReceipts, 'issue'> {
  load(ownerKey: string, domain: string, key: string): Promise<SnapshotFact | null>;
  loadCheckpoint(ownerKey: string, options?: LoadOptions): Promise<SnapshotManifest | null>;
  loadCheckpointContents(ownerKey: string, wanted: readonly SnapshotSelection[], options?: LoadOptions): Promise<CheckpointContents | null>;
  /** Answers the fact as it is stored; saving the same data again changes nothing. */
  save(ownerKey: string, domain: string, key: string, data: unknown): Promise<SnapshotFact>;
  delete(ownerKey: string, domain: string, key: string): Promise<void>;
  /** Begins to keep entries from being deleted to make room. Each caller's protection is independent of the others. */
  protect(): Protection;
  /** Settles when the owner's running publish has ended. */
  settledOwner(ownerKey: string): Promise<void>;
  settledCleanup(): Promise<void>;
}

export function createSnapshotCheckpointStore(deps: SnapshotStoreDeps): SnapshotCheckpointStore {
  const { io, clock, random, limits = SNAPSHOT_LIMITS, observer } = deps;
  const shared = coordinatorOf(io);
  const observe = (kind: CheckpointObservationRecord['kind']) => createSnapshotCheckpointObservation({ observer, clock, random }, kind);
  const reader = createSnapshotReader(io, shared);
  const cleaner = createSnapshotCleaner(io, shared, reader);
  const { issue, ...receipts } = createSnapshotReceipts(shared, cleaner, () => observe('commit'));
  const committer = createSnapshotCommitter({
    io,
    shared,
    reader,
    cleaner,
    issue,
    limits,
    clock,
    random,
    observe: () => observe('commit'),
  });

  /** Keeps the owner's facts from being deleted while the task reads them. */
  const readLease = async <T>(ownerKey: string, task: () => Promise<T>) => {
    const release = shared.readLeases.take(ownerKey);
    try {
      return await task();
    } finally {
      release();
    }
  };

  const store: SnapshotCheckpointStore = {
    ...committer,
    ...receipts,

    async load(ownerKey, domain, key) {
      checkIdentity(ownerKey, [{ domain, key }]);
      return readLease(ownerKey, async () => {
        const manifest = await reader.manifest(ownerKey);
        const reference = manifest?.entries[entryIdOf({ domain, key })];
        return reference === undefined ? null : reader.readReference(reference);
      });
    },

    async loadCheckpoint(ownerKey, options) {
      return (await store.loadCheckpointContents(ownerKey, [], options))?.checkpoint ?? null;
    },

    async loadCheckpointContents(ownerKey, wanted, { signal } = {}) {
      checkSignal(signal);
      checkIdentity(ownerKey, wanted);
      const observation = observe('load');
      return readLease(ownerKey, async () => {
        const checkpoint = await reader.manifest(ownerKey);
        checkSignal(signal);
        if (checkpoint === undefined) return null;
        const ids = new Set(wanted.map(entryIdOf));
        const references = Object.entries(checkpoint.entries).flatMap(([id, reference]) => (ids.has(id) ? reference : []));
        const bytes = references.reduce((sum, reference) => sum + reference.bytes, 0);
        const snapshots = await observation.run('reference-validation', references.length, bytes, () =>
          reader.readReferences(references, signal),
        );
        return { checkpoint, snapshots };
      });
    },

    async save(ownerKey, domain, key, data) {
      const text = JSON.stringify(data) as string | undefined;
      if (text === undefined) throw new SnapshotIntegrityError('snapshot_data_missing');
      const copy: unknown = JSON.parse(text);
      const { entries } = await committer.commit(ownerKey, [{ domain, key, data: copy }]);
      const savedAt = entries[entryIdOf({ domain, key })]?.savedAt ?? 0;
      return { schema: SCHEMA, ownerKey, domain, key, savedAt, data: copy };
    },

    async delete(ownerKey, domain, key) {
      await committer.commit(ownerKey, [{ domain, key, remove: true }]);
    },

    protect() {
      const own = {};
      shared.protections.set(own, new Set());
      return {
        replace(entries) {
          for (const entry of entries) checkIdentity(entry.owner, [entry]);
          if (shared.protections.has(own))
            shared.protections.set(own, new Set(entries.map((entry) => protectedEntryIdOf(entry.owner, entry))));
        },
        release() {
          shared.protections.delete(own);
        },
      };
    },

    async settledOwner(ownerKey) {
      await shared.owners.get(ownerKey)?.publishing;
    },
    settledCleanup: cleaner.settled,
  };
  return store;
}
