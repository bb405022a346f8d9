// Works out what the changes of a commit make of an owner's entries. Nothing is written yet.
import { isSha256 } from '../../../../../lib/sha256';
import { utf8ByteLength } from '../../../../../lib/utf8';
import { isRemoval } from '../model/snapshot-change';
import type { SnapshotChange } from '../model/snapshot-change';
import { entryIdOf, factKeyOf, encodeFact, SnapshotIntegrityError } from '../model/snapshot-format';
import type { FactData, SnapshotManifest, SnapshotReference, SnapshotSelection } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import type { SnapshotIO } from './snapshot-io';

/** A change as it was when the caller asked for it. `data` is its JSON text: what the caller does to the value later is no matter. */
interface CapturedChange extends SnapshotSelection {
  readonly remove: boolean;
  readonly durable: boolean;
  readonly data: string | undefined;
}

/** Undefined for a value without a JSON form, whatever the types say, and for one that is nested too deeply to have one. */
function textOf(value: unknown): string | undefined {
  try {
    return JSON.stringify(value) as string | undefined;
  } catch {
    return undefined;
  }
}

export function captureChange(change: SnapshotChange): CapturedChange {
  const { domain, key } = change;
  if (isRemoval(change)) return { domain, key, remove: true, durable: false, data: undefined };
  return { domain, key, remove: false, durable: change.durable ?? false, data: textOf(change.data) };
}

interface NewFact {
  readonly reference: SnapshotReference;
  readonly text: string;
}

export interface StagedCommit {
  readonly entries: Map<string, SnapshotReference>;
  readonly facts: readonly NewFact[];
  readonly removed: boolean;
}

interface StagingPlace {
  readonly io: SnapshotIO;
  readonly largestText: number;
  /** What is too large goes with its older copy, and the rest of the commit stands. */
  readonly isCopy: boolean;
  readonly ownerKey: string;
  readonly previous: SnapshotManifest | undefined;
  readonly savedAt: number;
  readonly generation: string;
  readonly observation: CheckpointObservation;
}

export async function stageChanges(place: StagingPlace, changes: readonly CapturedChange[]): Promise<StagedCommit> {
  const { io, largestText, isCopy, ownerKey, previous, savedAt, generation, observation } = place;
  const entries = new Map(Object.entries(previous?.entries ?? {}));
  const written = new Map<string, NewFact>();
  let removed = false;
  for (const { domain, key, remove, durable: wanted, data: json } of changes) {
    const selection = { domain, key };
    const id = entryIdOf(selection);
    const drop = () => {
      removed = entries.delete(id) || removed;
      written.delete(id);
    };
    if (remove || (isCopy && (json === undefined || json.length > largestText))) {
      drop();
      continue;
    }
    if (json === undefined) throw new SnapshotIntegrityError('snapshot_data_missing');
    const data = { text: json, bytes: utf8ByteLength(json) };
    const existing = entries.get(id);
    const durable = wanted || existing?.durable === true;
    // When one commit writes an entry twice, the first text is not stored yet: there is nothing to compare the second with.
    const isOld = existing?.durable === durable && !written.has(id);
    if (isOld && (await isStored(io, existing, data))) continue;
    const { text, bytes } = encodeFact(ownerKey, selection, savedAt, data);
    if (bytes > largestText) {
      if (!isCopy) throw new SnapshotIntegrityError('snapshot_quota');
      drop();
      continue;
    }
    const storageKey = factKeyOf(ownerKey, generation, id);
    const reference = { storageKey, ownerKey, domain, key, savedAt, bytes, hash: '', durable };
    entries.set(id, reference);
    written.set(id, { reference, text });
  }
  const digest = async ([id, { reference, text }]: [string, NewFact]): Promise<NewFact> => {
    const hash = await observation.run('fact-hash', 1, reference.bytes, () => io.hash(text));
    if (!isSha256(hash)) throw new SnapshotIntegrityError('snapshot_hash_invalid');
    const digested = { ...reference, hash };
    entries.set(id, digested);
    return { reference: digested, text };
  };
  return { entries, facts: await Promise.all(Array.from(written, digest)), removed };
}

async function isStored(io: SnapshotIO, existing: SnapshotReference, data: FactData): Promise<boolean> {
  const { text, bytes } = encodeFact(existing.ownerKey, existing, existing.savedAt, data);
  return bytes === existing.bytes && (await io.read(existing.storageKey)) === text;
}
