// Puts a manifest in force, and keeps account of what this process has published for each owner.
import { exceedsUtf8 } from '../../../../../lib/utf8';
import { changesKeyOf, changesOf, manifestKeyOf, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotLimits, SnapshotManifest } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import { distrust } from './snapshot-coordinator';
import type { KnownManifest, OwnerPublication, SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';

interface SnapshotPublisher {
  /** Writes texts together and reads them back; nothing but the same texts will do. */
  verifiedWrite(texts: ReadonlyMap<string, string>): Promise<void>;
  publishOwner(manifest: SnapshotManifest, observation: CheckpointObservation): Promise<void>;
}

export function createSnapshotPublisher(io: SnapshotIO, shared: SnapshotCoordinator, limits: SnapshotLimits): SnapshotPublisher {
  const verifiedWrite: SnapshotPublisher['verifiedWrite'] = async (texts) => {
    for (const text of texts.values()) if (exceedsUtf8(text, limits.text)) throw new SnapshotIntegrityError('snapshot_quota');
    // Asked for at once, they wait for the disk once. None may still be on its way when this ends.
    const writes = await Promise.allSettled(Array.from(texts, ([key, text]) => io.write(key, text)));
    for (const one of writes) if (one.status === 'rejected') throw one.reason;
    const stored = await Promise.all(Array.from(texts, async ([key, text]) => (await io.read(key)) === text));
    if (stored.includes(false)) throw new SnapshotIntegrityError('snapshot_commit_unverified');
  };

  /** Beside the manifest that is written already, as long as little has changed since. */
  const formOf = (manifest: SnapshotManifest, known: KnownManifest | undefined): KnownManifest => {
    const whole = () => ({ text: JSON.stringify(manifest), changes: null, written: manifest, content: manifest });
    if (known === undefined) return whole();
    const changes = changesOf(known.written, manifest);
    return Object.keys(changes.entries).length > limits.changes
      ? whole()
      : { ...known, changes: JSON.stringify(changes), content: manifest };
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
      const known = shared.manifests.get(ownerKey);
      const next = formOf(manifest, known);
      shared.manifests.delete(ownerKey);
      try {
        await observation.run('owner-publish', 1, 0, async () => {
          const { text, changes } = next;
          await verifiedWrite(new Map([changes === null ? [manifestKeyOf(ownerKey), text] : [changesKeyOf(ownerKey), changes]]));
          // They belong to the manifest before.
          if (changes === null && known?.changes !== null) await io.delete(changesKeyOf(ownerKey));
        });
        shared.manifests.set(ownerKey, next);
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
