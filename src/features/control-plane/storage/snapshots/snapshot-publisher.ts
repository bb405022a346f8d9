// Puts a manifest in force, and keeps account of what this process has published for each owner.
import { utf8ByteLength } from '../../../../../lib/utf8';
import type { CheckpointObservation } from './checkpoint-observation';
import { manifestKeyOf, SNAPSHOT_MAX_BYTES, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotManifest } from '../model/snapshot-format';
import type { OwnerPublication, SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';
import { distrust } from './snapshot-reader';

/** Writes a text and reads it back; nothing but the same text will do. */
export async function verifiedWrite(io: SnapshotIO, key: string, text: string): Promise<void> {
  if (utf8ByteLength(text) > SNAPSHOT_MAX_BYTES) throw new SnapshotIntegrityError('snapshot_quota');
  await io.write(key, text);
  if ((await io.read(key)) !== text) throw new SnapshotIntegrityError('snapshot_commit_unverified');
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

export async function publishManifest(
  io: SnapshotIO,
  shared: SnapshotCoordinator,
  manifest: SnapshotManifest,
  observation: CheckpointObservation,
): Promise<void> {
  const record = ownerPublication(shared, manifest.ownerKey);
  let end = () => undefined as void;
  record.known = false;
  record.publishing = new Promise((resolve) => {
    end = resolve;
  });
  try {
    const write = () => verifiedWrite(io, manifestKeyOf(manifest.ownerKey), JSON.stringify(manifest));
    await observation.run('owner-publish', 1, 0, write);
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
}
