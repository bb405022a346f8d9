// Keeps all owners together within their room: forgets what is gone, then gives up the oldest facts that nobody needs, and what is
// to be kept for good after all others. So only what is in use can ever keep a commit from being written.
import { entryIdOf, isDamage, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotLimits, SnapshotManifest, SnapshotRecords, SnapshotReference } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import type { SnapshotCleaner } from './snapshot-cleaner';
import { isInUse, isProtected } from './snapshot-coordinator';
import type { SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotReader } from './snapshot-reader';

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
  /** The index with the facts of this commit; what is forgotten goes out of it. */
  readonly records: SnapshotRecords;
  /** The entries that the commit would publish; what is given up goes out of them. */
  readonly entries: Map<string, SnapshotReference>;
  readonly previous: SnapshotManifest | undefined;
  readonly observation: CheckpointObservation;
}

/** Answers whether an entry of the committing owner had to go. */
type Prune = (request: PruneRequest) => Promise<boolean>;

export function createPrune({ shared, cleaner, reader, limits, republish }: PrunerDeps): Prune {
  const isNamedBy = (manifest: SnapshotManifest | undefined, reference: SnapshotReference) =>
    manifest?.entries[entryIdOf(reference)]?.storageKey === reference.storageKey;

  /** Takes a fact that is certainly gone out of the index. */
  const forget = (records: SnapshotRecords, { storageKey, hash, ownerKey }: SnapshotReference) => {
    const gone = shared.deleted.get(storageKey);
    if (!records.has(storageKey) || gone?.hash !== hash || gone.ownerKey !== ownerKey) return false;
    shared.deleted.delete(storageKey);
    return records.delete(storageKey);
  };

  /** Undefined when there is none; null when it cannot be read: that is its owner's concern, and its facts stay as they are. */
  const manifestOf = (owner: string) =>
    reader.manifestInForce(owner).catch((error: unknown) => {
      if (!isDamage(error)) throw error;
      return null;
    });

  /** The storage keys of facts that no manifest names; their deletion is on its way. */
  const findOrphans = async ({ ownerKey, records, previous, observation }: PruneRequest) => {
    const free = Array.from(records.values()).filter((record) => !isInUse(shared, record) || shared.deleted.has(record.storageKey));
    const named = async (owner: string) => [owner, owner === ownerKey ? previous : await manifestOf(owner)] as const;
    const manifests = new Map(await Promise.all(Array.from(new Set(free.map((record) => record.ownerKey)), named)));
    const orphans = new Set<string>();
    for (const record of free) {
      const manifest = manifests.get(record.ownerKey);
      if (manifest === null || isNamedBy(manifest, record) || forget(records, record)) continue;
      orphans.add(record.storageKey);
      cleaner.queueCleanup(record, observation);
    }
    return orphans;
  };

  /** What will lie in storage once this commit is in force and all deletions are through. */
  const account = ({ records, entries, previous }: PruneRequest, orphans: ReadonlySet<string>) => {
    const accounted = new Map([...records].filter(([storageKey]) => !orphans.has(storageKey)));
    for (const [id, { storageKey }] of Object.entries(previous?.entries ?? {})) {
      if (entries.get(id)?.storageKey !== storageKey && !shared.referenceLeases.has(storageKey)) accounted.delete(storageKey);
    }
    for (const reference of entries.values()) accounted.set(reference.storageKey, reference);
    return [...accounted.values()];
  };

  return async (request) => {
    const { entries, observation } = request;
    const accounted = account(request, await findOrphans(request));
    const total = { bytes: accounted.reduce((sum, { bytes }) => sum + bytes, 0), entries: accounted.length };
    const fits = () => total.bytes <= limits.bytes && total.entries <= limits.entries;
    const subtract = ({ bytes }: SnapshotReference) => {
      total.bytes -= bytes;
      total.entries--;
    };
    if (fits()) return false;

    let dropped = false;
    const candidates = accounted.filter(({ storageKey }) => !shared.stagedInFlight.has(storageKey));
    for (const candidate of candidates.sort((a, b) => Number(a.durable) - Number(b.durable) || a.savedAt - b.savedAt)) {
      if (fits()) break;
      if (isProtected(shared, candidate)) continue;
      const id = entryIdOf(candidate);
      if (entries.get(id)?.storageKey === candidate.storageKey) {
        dropped = entries.delete(id);
        subtract(candidate);
        continue;
      }
      const manifest = await manifestOf(candidate.ownerKey);
      if (!manifest || isProtected(shared, candidate) || !isNamedBy(manifest, candidate)) continue;
      await republish(manifest, id, observation);
      cleaner.queueCleanup(candidate, observation);
      subtract(candidate);
    }

    if (!fits()) throw new SnapshotIntegrityError('snapshot_quota_protected');
    return dropped;
  };
}
