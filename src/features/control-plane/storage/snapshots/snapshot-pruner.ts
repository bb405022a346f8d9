// Keeps all owners together within their room: gives up the oldest facts that nobody needs, and what is to be kept for good after all
// others. So only what is in use can ever keep a commit from being written.
import { entryIdOf, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotLimits, SnapshotManifest, SnapshotReference } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import type { SnapshotCleaner } from './snapshot-cleaner';
import { isProtected } from './snapshot-coordinator';
import type { SnapshotCoordinator } from './snapshot-coordinator';
import { orNothing, type SnapshotReader } from './snapshot-reader';

interface PrunerDeps {
  readonly shared: SnapshotCoordinator;
  readonly cleaner: SnapshotCleaner;
  readonly limits: SnapshotLimits;
  readonly reader: Pick<SnapshotReader, 'manifestInForce'>;
  /** Puts a manifest without the given fact in force for another owner. */
  readonly republish: (manifest: SnapshotManifest, without: string, observation: CheckpointObservation) => Promise<void>;
}

interface PruneRequest {
  readonly ownerKey: string;
  /** The entries that the commit would publish; what is given up goes out of them. */
  readonly entries: Map<string, SnapshotReference>;
  readonly observation: CheckpointObservation;
}

/** Answers whether an entry of the committing owner had to go. */
type Prune = (request: PruneRequest) => Promise<boolean>;

export function createPrune({ shared, cleaner, reader, limits, republish }: PrunerDeps): Prune {
  /** Takes a fact from another owner, if that has it still: another page of the app may have been faster. */
  const takeFrom = async (reference: SnapshotReference, observation: CheckpointObservation) => {
    const id = entryIdOf(reference);
    const manifest = await reader.manifestInForce(reference.ownerKey).catch(orNothing);
    if (manifest?.entries[id]?.storageKey !== reference.storageKey) return;
    await republish(manifest, id, observation);
    cleaner.queueCleanup(reference, observation);
  };

  return async ({ ownerKey, entries, observation }) => {
    const others = [...shared.manifests.values()].filter(({ content }) => content.ownerKey !== ownerKey);
    const all = [...others.flatMap(({ content }) => Object.values(content.entries)), ...entries.values()];
    let bytes = all.reduce((sum, reference) => sum + reference.bytes, 0);
    let count = all.length;
    const fits = () => bytes <= limits.bytes && count <= limits.entries;
    if (fits()) return false;

    let dropped = false;
    const candidates = all.filter(({ storageKey }) => !shared.stagedInFlight.has(storageKey));
    for (const candidate of candidates.sort((a, b) => Number(a.durable) - Number(b.durable) || a.savedAt - b.savedAt)) {
      if (fits()) break;
      if (isProtected(shared, candidate)) continue;
      if (candidate.ownerKey === ownerKey) dropped = entries.delete(entryIdOf(candidate)) || dropped;
      else await takeFrom(candidate, observation);
      bytes -= candidate.bytes;
      count--;
    }
    if (!fits()) throw new SnapshotIntegrityError('snapshot_quota_protected');
    return dropped;
  };
}
