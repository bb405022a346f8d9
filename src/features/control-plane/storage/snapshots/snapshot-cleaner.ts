// Deletes facts that no manifest names any more, beside all other work.
import { entryIdOf, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotManifest, SnapshotReference } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import { isInUse } from './snapshot-coordinator';
import type { SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';
import type { SnapshotReader } from './snapshot-reader';

const MOST_QUEUED = 256;

export interface SnapshotCleaner {
  /** A fact that is in use when its turn comes stays; the index still lists it, and a later commit queues it again. */
  queueCleanup(reference: SnapshotReference, observation: CheckpointObservation): void;
  settled(): Promise<void>;
}

export function createSnapshotCleaner(io: SnapshotIO, shared: SnapshotCoordinator, reader: SnapshotReader): SnapshotCleaner {
  const clean = async (reference: SnapshotReference, readManifest: (ownerKey: string) => Promise<SnapshotManifest | undefined>) => {
    const { storageKey, ownerKey } = reference;
    if (isInUse(shared, reference)) return;
    const manifest = await readManifest(ownerKey);
    if (isInUse(shared, reference) || manifest?.entries[entryIdOf(reference)]?.storageKey === storageKey) return;
    await io.delete(storageKey);
    shared.stored.facts.delete(storageKey);
    if ((await io.read(storageKey)) !== null) throw new SnapshotIntegrityError('snapshot_cleanup_unverified');
    shared.deleted.set(storageKey, reference);
  };

  /** All that is queued goes together, so that the storage is asked once. A fact that is not named now never will be again. */
  const work = async () => {
    while (shared.cleanupJobs.size > 0) {
      const manifests = new Map<string, Promise<SnapshotManifest | undefined>>();
      const readManifest = (ownerKey: string) => {
        const known = shared.stored.manifests.get(ownerKey)?.content;
        if (known !== undefined) return Promise.resolve(known);
        const manifest = manifests.get(ownerKey) ?? reader.manifest(ownerKey);
        manifests.set(ownerKey, manifest);
        return manifest;
      };
      const jobs = Array.from(shared.cleanupJobs, async ([storageKey, { reference, observation }]) => {
        await observation.run('cleanup', 1, reference.bytes, () => clean(reference, readManifest)).catch(() => undefined);
        shared.cleanupJobs.delete(storageKey);
      });
      await Promise.all(jobs);
    }
    shared.cleanupWork = undefined;
  };

  return {
    queueCleanup(reference, observation) {
      const { storageKey } = reference;
      if (shared.deleted.has(storageKey) || shared.cleanupJobs.has(storageKey) || shared.cleanupJobs.size >= MOST_QUEUED) return;
      shared.cleanupJobs.set(storageKey, { reference, observation });
      shared.cleanupWork ??= Promise.resolve().then(work);
    },
    async settled() {
      while (shared.cleanupWork !== undefined) await shared.cleanupWork;
    },
  };
}
