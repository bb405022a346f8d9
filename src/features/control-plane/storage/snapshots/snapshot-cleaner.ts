// Deletes facts that no manifest names any more, one after another, beside all other work.
import type { CheckpointObservation } from './checkpoint-observation';
import { entryIdOf, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotReference } from '../model/snapshot-format';
import { isInUse } from './snapshot-coordinator';
import type { SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';
import type { SnapshotReader } from './snapshot-reader';

const MOST_QUEUED = 256;

export interface SnapshotCleaner {
  /** A fact that is in use when its turn comes stays; the index still lists it, and a later commit queues it again. */
  queue(reference: SnapshotReference, observation: CheckpointObservation): void;
  settled(): Promise<void>;
}

export function createSnapshotCleaner(io: SnapshotIO, shared: SnapshotCoordinator, reader: SnapshotReader): SnapshotCleaner {
  const clean = async (reference: SnapshotReference) => {
    const { storageKey, ownerKey } = reference;
    if (isInUse(shared, reference)) return;
    const manifest = await reader.manifest(ownerKey);
    if (isInUse(shared, reference) || manifest?.entries[entryIdOf(reference)]?.storageKey === storageKey) return;
    await io.delete(storageKey);
    shared.verified.delete(storageKey);
    if ((await io.read(storageKey)) !== null) throw new SnapshotIntegrityError('snapshot_cleanup_unverified');
    shared.deleted.set(storageKey, reference);
  };

  const work = async () => {
    for (const [storageKey, { reference, observation }] of shared.cleanup) {
      await observation.run('cleanup', 1, reference.bytes, () => clean(reference)).catch(() => undefined);
      shared.cleanup.delete(storageKey);
    }
    shared.cleaning = undefined;
  };

  return {
    queue(reference, observation) {
      const { storageKey } = reference;
      if (shared.deleted.has(storageKey) || shared.cleanup.has(storageKey) || shared.cleanup.size >= MOST_QUEUED) return;
      shared.cleanup.set(storageKey, { reference, observation });
      shared.cleaning ??= Promise.resolve().then(work);
    },
    async settled() {
      while (shared.cleaning !== undefined) await shared.cleaning;
    },
  };
}
