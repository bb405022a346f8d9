// Puts a manifest in force, and keeps account of what this process has published for each owner.
import { exceedsUtf8 } from '../../../../../lib/utf8';
import { manifestKeyOf, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotManifest } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import { distrust } from './snapshot-coordinator';
import type { OwnerPublication, SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';

interface SnapshotPublisher {
  /** Writes texts together and reads them back; nothing but the same texts will do. */
  verifiedWrite(texts: ReadonlyMap<string, string>): Promise<void>;
  publishOwner(manifest: SnapshotManifest, observation: CheckpointObservation): Promise<void>;
}

export function createSnapshotPublisher(io: SnapshotIO, shared: SnapshotCoordinator, largestText: number): SnapshotPublisher {
  const verifiedWrite: SnapshotPublisher['verifiedWrite'] = async (texts) => {
    for (const text of texts.values()) if (exceedsUtf8(text, largestText)) throw new SnapshotIntegrityError('snapshot_quota');
    // Asked for at once, they wait for the disk once. None may still be on its way when this ends.
    const writes = await Promise.allSettled(Array.from(texts, ([key, text]) => io.write(key, text)));
    for (const one of writes) if (one.status === 'rejected') throw one.reason;
    const stored = await Promise.all(Array.from(texts, async ([key, text]) => (await io.read(key)) === text));
    if (stored.includes(false)) throw new SnapshotIntegrityError('snapshot_commit_unverified');
  };

  return {
    verifiedWrite,
    async publishOwner(manifest, observation) {
      const { ownerKey } = manifest;
      const record = ownerPublication(shared, ownerKey);
      let end = () => undefined as void;
      record.publishing = new Promise((resolve) => {
        end = resolve;
      });
      shared.stored.manifests.delete(ownerKey);
      try {
        const text = JSON.stringify(manifest);
        await observation.run('owner-publish', 1, 0, () => verifiedWrite(new Map([[manifestKeyOf(ownerKey), text]])));
        shared.stored.manifests.set(ownerKey, { text, content: manifest });
        record.version++;
      } catch (error) {
        distrust(shared, ownerKey);
        throw error;
      } finally {
        record.publishing = undefined;
        end();
      }
    },
  };
}

export function ownerPublication(shared: SnapshotCoordinator, ownerKey: string): OwnerPublication {
  const found = shared.owners.get(ownerKey);
  if (found !== undefined) return found;
  const made = { version: 0, failureEpoch: 0, publishing: undefined, receipts: 0 };
  shared.owners.set(ownerKey, made);
  return made;
}

/** Forgets the owners that nobody holds a receipt for. */
export function retireUnusedOwners(shared: SnapshotCoordinator): void {
  for (const [ownerKey, { receipts, publishing }] of shared.owners) {
    if (receipts === 0 && publishing === undefined) shared.owners.delete(ownerKey);
  }
}
