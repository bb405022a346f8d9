// Deletes facts that no manifest names any more, beside all other work. What it does not get to, the next run of the app finds.
import { entryIdOf, partIn, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotReference } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import { isInUse } from './snapshot-coordinator';
import type { SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';
import type { SnapshotReader } from './snapshot-reader';

/** Where older versions listed all facts. */
const INDEX = 'orvo.mobile.snapshot-index.v1';

export interface SnapshotCleaner {
  /** A fact that is in use when its turn comes stays for this run of the app. */
  queueCleanup(reference: SnapshotReference, observation: CheckpointObservation): void;
  /** Within a commit, before the first one writes: learns what all owners have, and deletes what runs that broke off have left. */
  survey(): Promise<void>;
  settled(): Promise<void>;
}

export function createSnapshotCleaner(io: SnapshotIO, shared: SnapshotCoordinator, reader: SnapshotReader): SnapshotCleaner {
  const clean = async (reference: SnapshotReference) => {
    const { storageKey, ownerKey } = reference;
    if (isInUse(shared, reference)) return;
    const manifest = shared.manifests.get(ownerKey)?.content ?? (await reader.manifest(ownerKey));
    if (isInUse(shared, reference) || manifest?.entries[entryIdOf(reference)]?.storageKey === storageKey) return;
    await io.delete(storageKey);
    if ((await io.read(storageKey)) !== null) throw new SnapshotIntegrityError('snapshot_cleanup_unverified');
  };

  /** All that is queued goes together, so that the storage is asked once. A fact that is not named now never will be again. */
  const work = async () => {
    while (shared.cleanupJobs.size > 0) {
      const jobs = Array.from(shared.cleanupJobs, async ([storageKey, { reference, observation }]) => {
        await observation.run('cleanup', 1, reference.bytes, () => clean(reference)).catch(() => undefined);
        shared.cleanupJobs.delete(storageKey);
      });
      await Promise.all(jobs);
    }
    shared.cleanupWork = undefined;
  };

  return {
    queueCleanup(reference, observation) {
      const { storageKey } = reference;
      if (shared.cleanupJobs.has(storageKey)) return;
      shared.cleanupJobs.set(storageKey, { reference, observation });
      shared.cleanupWork ??= Promise.resolve().then(work);
    },

    async survey() {
      if (shared.isSurveyed) return;
      const { keys, manifests } = await reader.allManifests();
      const named = new Set(
        [...manifests.values()].flatMap((one) => Object.values(one?.entries ?? {}).map(({ storageKey }) => storageKey)),
      );
      const left = keys.filter((key) => {
        const part = partIn(key);
        // Facts whose manifest cannot be read stay as they are: that is their owner's concern.
        const isRead = part !== null && (manifests.get(part.owner) !== undefined || !manifests.has(part.owner));
        return key === INDEX || (part?.kind === 'fact' && isRead && !named.has(key));
      });
      shared.isSurveyed = true;
      shared.cleanupWork ??= Promise.all(left.map((key) => io.delete(key).catch(() => undefined))).then(work);
    },

    async settled() {
      while (shared.cleanupWork !== undefined) await shared.cleanupWork;
    },
  };
}
