// Keeps all owners together within their limits: the oldest facts that nobody needs go first, those that are to be kept for good last. So
// only what is in use can ever keep a commit from being written.
import type { Clock } from '../../../../../lib/clock';
import { entryIdOf, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotLimits, SnapshotManifest, SnapshotReference } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import type { SnapshotCleaner } from './snapshot-cleaner';
import { isProtected } from './snapshot-coordinator';
import type { SnapshotCoordinator } from './snapshot-coordinator';
import { orNothing, type SnapshotReader } from './snapshot-reader';

interface PrunerDeps {
  readonly clock: Pick<Clock, 'wall'>;
  readonly shared: SnapshotCoordinator;
  readonly cleaner: SnapshotCleaner;
  readonly limits: SnapshotLimits;
  readonly reader: Pick<SnapshotReader, 'manifestInForce'>;
  /** Puts other entries in force for another owner. */
  readonly republish: (ownerKey: string, entries: SnapshotManifest['entries'], observation: CheckpointObservation) => Promise<void>;
}

interface PruneRequest {
  readonly ownerKey: string;
  /** The entries that the commit would publish; what is given up goes out of them. */
  readonly entries: Map<string, SnapshotReference>;
  readonly observation: CheckpointObservation;
}

/** Answers whether an entry of the committing owner had to go. */
type Prune = (request: PruneRequest) => Promise<boolean>;

export function createPrune({ clock, shared, cleaner, reader, limits, republish }: PrunerDeps): Prune {
  /** Takes facts from another owner, as far as that has them still: another page of the app may have been faster. */
  const takeFrom = async (ownerKey: string, given: readonly SnapshotReference[], observation: CheckpointObservation) => {
    const entries = new Map(Object.entries((await reader.manifestInForce(ownerKey).catch(orNothing))?.entries ?? {}));
    const taken = given.filter((reference) => entries.get(entryIdOf(reference))?.storageKey === reference.storageKey);
    if (taken.length === 0) return;
    for (const reference of taken) entries.delete(entryIdOf(reference));
    await republish(ownerKey, Object.fromEntries(entries), observation);
    for (const reference of taken) cleaner.queueCleanup(reference, observation);
  };

  return async ({ ownerKey, entries, observation }) => {
    const others = [...shared.manifests.values()].filter(({ content }) => content.ownerKey !== ownerKey);
    const all = [...others.flatMap(({ content }) => Object.values(content.entries)), ...entries.values()];
    let bytes = all.reduce((sum, reference) => sum + reference.bytes, 0);
    let count = all.length;
    const fits = () => bytes <= limits.bytes && count <= limits.entries;
    if (fits()) return false;

    const now = clock.wall();
    /** Saved in the future: the phone's clock was wrong then. Such a fact would outlast everything newer, so it goes early. */
    const isAhead = ({ savedAt }: SnapshotReference) => Number(savedAt > now);
    const candidates = all.filter((reference) => !shared.stagedInFlight.has(reference.storageKey) && !isProtected(shared, reference));
    const given = new Map<string, SnapshotReference[]>();
    candidates.sort((a, b) => Number(a.durable) - Number(b.durable) || isAhead(b) - isAhead(a) || a.savedAt - b.savedAt);
    for (const candidate of candidates) {
      if (fits()) break;
      given.set(candidate.ownerKey, [...(given.get(candidate.ownerKey) ?? []), candidate]);
      bytes -= candidate.bytes;
      count--;
    }
    if (!fits()) throw new SnapshotIntegrityError('snapshot_quota_protected');
    const own = given.get(ownerKey) ?? [];
    given.delete(ownerKey);
    for (const reference of own) entries.delete(entryIdOf(reference));
    for (const [other, references] of given) await takeFrom(other, references, observation);
    return own.length > 0;
  };
}
