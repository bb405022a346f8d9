// Works out what the changes of a commit make of an owner's entries. Nothing is written yet.
import { utf8ByteLength } from '../../../../../lib/utf8';
import type { CheckpointObservation } from './checkpoint-observation';
import { isRemoval } from '../model/snapshot-change';
import type { SnapshotChange } from '../model/snapshot-change';
import { entryIdOf, factKeyOf, factText, isDigest, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotManifest, SnapshotReference, SnapshotSelection } from '../model/snapshot-format';
import type { SnapshotIO } from './snapshot-io';

/** A change as it was when the caller asked for it. `data` is its JSON text: what the caller does to the value later is no matter. */
interface CapturedChange extends SnapshotSelection {
  readonly remove: boolean;
  readonly durable: boolean;
  readonly data: string | undefined;
}

export function captureChange(change: SnapshotChange): CapturedChange {
  const { domain, key } = change;
  if (isRemoval(change)) return { domain, key, remove: true, durable: false, data: undefined };
  // A value without a JSON form has no text, whatever the types say.
  const data = JSON.stringify(change.data) as string | undefined;
  return { domain, key, remove: false, durable: change.durable === true, data };
}

export interface StagedCommit {
  readonly entries: Map<string, SnapshotReference>;
  /** The new facts by storage key. */
  readonly facts: Map<string, { readonly reference: SnapshotReference; readonly text: string }>;
  readonly removed: boolean;
}

export interface StagingPlace {
  readonly io: SnapshotIO;
  readonly largestText: number;
  readonly ownerKey: string;
  readonly previous: SnapshotManifest | undefined;
  readonly savedAt: number;
  readonly generation: string;
  readonly observation: CheckpointObservation;
}

export async function stageChanges(place: StagingPlace, changes: readonly CapturedChange[]): Promise<StagedCommit> {
  const { io, largestText, ownerKey, previous, savedAt, generation, observation } = place;
  const entries = new Map(Object.entries(previous?.entries ?? {}));
  const facts: StagedCommit['facts'] = new Map();
  let removed = false;
  for (const { domain, key, remove, durable: wanted, data } of changes) {
    const selection = { domain, key };
    const id = entryIdOf(selection);
    if (remove) {
      removed = entries.delete(id) || removed;
      continue;
    }
    if (data === undefined) throw new SnapshotIntegrityError('snapshot_data_missing');
    // Of two writes of one entry the second meets the first here, not what was stored before both.
    const existing = entries.get(id);
    const durable = wanted || existing?.durable === true;
    if (existing?.durable === durable && (await isStored(io, existing, data))) continue;
    const text = factText(ownerKey, selection, savedAt, data);
    const bytes = utf8ByteLength(text);
    if (bytes > largestText) throw new SnapshotIntegrityError('snapshot_quota');
    const hash = await observation.run('fact-hash', 1, bytes, () => io.hash(text));
    if (!isDigest(hash)) throw new SnapshotIntegrityError('snapshot_hash_invalid');
    const storageKey = factKeyOf(ownerKey, generation, id);
    const reference = { storageKey, ownerKey, domain, key, savedAt, bytes, hash, durable };
    entries.set(id, reference);
    facts.set(storageKey, { reference, text });
  }
  return { entries, facts, removed };
}

async function isStored(io: SnapshotIO, existing: SnapshotReference, data: string): Promise<boolean> {
  const text = factText(existing.ownerKey, existing, existing.savedAt, data);
  return utf8ByteLength(text) === existing.bytes && (await io.read(existing.storageKey)) === text;
}
