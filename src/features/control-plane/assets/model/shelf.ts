// What is known of the computer's files that lie on the phone, and which of them leave when there are too many.
import { isFlag, isRecord, isText, isTime, isWhole, parseJson } from '../../../../../lib/json';
import type { Unchecked } from '../../../../../lib/json';

export interface ShelfRecord {
  readonly size: number;
  /** When it was used last. */
  readonly lastAt: number;
  /** It never leaves. */
  readonly retained: boolean;
  /** Who has used it: "session-image", or the id of a mini app. */
  readonly owners: readonly string[];
}

/** By the SHA-256 of the content. */
type AssetManifest = ReadonlyMap<string, ShelfRecord>;

function isShelfRecord(value: unknown): value is ShelfRecord {
  if (!isRecord(value)) return false;
  const { size, lastAt, retained, owners }: Unchecked<ShelfRecord> = value;
  return isWhole(size) && isTime(lastAt) && isFlag(retained) && Array.isArray(owners) && owners.every(isText);
}

/** Null for what is no list of records at all. */
export function readShelf(text: string): AssetManifest | null {
  const value = parseJson(text);
  if (!isRecord(value)) return null;
  return new Map(Object.entries(value).filter((entry): entry is [string, ShelfRecord] => isShelfRecord(entry[1])));
}

/** How much lies there, and for whom: a file that several use counts in full for each. */
export function manifestAccounting(records: AssetManifest): { readonly total: number; readonly byOwner: ReadonlyMap<string, number> } {
  const byOwner = new Map<string, number>();
  let total = 0;
  for (const { size, owners } of records.values()) {
    total += size;
    for (const owner of owners.length === 0 ? ['unknown'] : owners) byOwner.set(owner, (byOwner.get(owner) ?? 0) + size);
  }
  return { total, byOwner };
}

export const usedBy = (record: ShelfRecord, owner: string, now: number): ShelfRecord => ({
  ...record,
  lastAt: now,
  owners: record.owners.includes(owner) ? record.owners : [...record.owners, owner],
});

/** The files unused longest, until all others fit together with the newest one. */
export function lruSelectEvictions(
  records: AssetManifest,
  newest: string,
  most: number,
  isBusy: (id: string) => boolean,
): readonly string[] {
  let total = 0;
  for (const { size } of records.values()) total += size;
  const mayLeave = Array.from(records).filter(([id, { retained }]) => id !== newest && !retained && !isBusy(id));
  const gone: string[] = [];
  for (const [id, { size }] of mayLeave.sort(([, a], [, b]) => a.lastAt - b.lastAt)) {
    if (total <= most) break;
    total -= size;
    gone.push(id);
  }
  return gone;
}
