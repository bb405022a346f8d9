// Puts a manifest in force, and keeps account of what this process has published for each owner.
import { utf8ByteLength } from '../../../../../lib/utf8';
import type { CheckpointObservation } from './checkpoint-observation';
import { manifestKeyOf, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotManifest } from '../model/snapshot-format';
import type { OwnerPublication, SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';
import { distrust } from './snapshot-reader';

export interface SnapshotPublisher {
  /** Writes a text and reads it back; nothing but the same text will do. */
  write(key: string, text: string): Promise<void>;
  publish(manifest: SnapshotManifest, observation: CheckpointObservation): Promise<void>;
}

export function createSnapshotPublisher(io: SnapshotIO, shared: SnapshotCoordinator, largestText: number): SnapshotPublisher {
  const write: SnapshotPublisher['write'] = async (key, text) => {
    if (utf8ByteLength(text) > largestText) throw new SnapshotIntegrityError('snapshot_quota');
    await io.write(key, text);
    if ((await io.read(key)) !== text) throw new SnapshotIntegrityError('snapshot_commit_unverified');
  };

  return {
    write,
    async publish(manifest, observation) {
      const record = ownerPublication(shared, manifest.ownerKey);
      let end = () => undefined as void;
      record.known = false;
      record.publishing = new Promise((resolve) => {
        end = resolve;
      });
      try {
        const text = JSON.stringify(manifest);
        await observation.run('owner-publish', 1, 0, () => write(manifestKeyOf(manifest.ownerKey), text));
        record.manifest = manifest;
        record.version++;
        record.known = true;
      } catch (error) {
        distrust(shared, record);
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
  const made = { version: 0, failureEpoch: 0, known: false, manifest: undefined, publishing: undefined, receipts: 0 };
  shared.owners.set(ownerKey, made);
  return made;
}

/** Forgets the owners that nobody holds a receipt for. */
export function retireUnusedOwners(shared: SnapshotCoordinator): void {
  for (const [ownerKey, { receipts, publishing }] of shared.owners) {
    if (receipts === 0 && publishing === undefined) shared.owners.delete(ownerKey);
  }
}
