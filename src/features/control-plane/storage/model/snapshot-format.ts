// The stored form of checkpoints: what lies under which key, and when a stored text may be trusted.
//
//   manifest   one owner's checkpoint: a reference to each of its facts, and how far in the event stream it reaches
//   changes    what has become of the manifest since it was written, so that a commit costs what it changes
//   fact       one JSON value; never rewritten in place
import { CodedError } from '../../../../../lib/coded-error';
import { fieldsOf, isRecord, isText, isWhole, parseJson } from '../../../../../lib/json';
import type { JsonRecord, Unchecked } from '../../../../../lib/json';
import { isSha256, sha256HexOfText } from '../../../../../lib/sha256';
import { utf8ByteLength } from '../../../../../lib/utf8';

const SNAPSHOT_MAX_BYTES = 16 * 1024 * 1024;
const SNAPSHOT_CACHE_MAX_BYTES = 128 * 1024 * 1024;
const SNAPSHOT_CACHE_MAX_ENTRIES = 512;
/** Each commit writes them all, and the manifest once for so many. */
const MANIFEST_MAX_CHANGES = 24;

export interface SnapshotLimits {
  /** The largest fact or manifest, in UTF-8 bytes. */
  readonly text: number;
  /** What all facts of all owners may take together. */
  readonly bytes: number;
  readonly entries: number;
  /** How many entries may have changed before the manifest is written anew. */
  readonly changes: number;
}

export const SNAPSHOT_LIMITS: SnapshotLimits = {
  text: SNAPSHOT_MAX_BYTES,
  bytes: SNAPSHOT_CACHE_MAX_BYTES,
  entries: SNAPSHOT_CACHE_MAX_ENTRIES,
  changes: MANIFEST_MAX_CHANGES,
};

const MANIFEST_PREFIX = 'orvo.mobile.snapshot-manifest.v1.';
const FACT_PREFIX = 'orvo.mobile.snapshot.v1.';

/** Of manifests and facts. A phone takes those of any other for damaged. */
export const SCHEMA = 1;

/** Names one fact of an owner. */
export interface SnapshotSelection {
  readonly domain: string;
  readonly key: string;
}

export interface SnapshotReference extends SnapshotSelection {
  readonly storageKey: string;
  readonly ownerKey: string;
  /** When the fact was written, by the wall clock. */
  readonly savedAt: number;
  readonly bytes: number;
  readonly hash: string;
  /** Given up for room only when nothing else is left that nobody needs now. */
  readonly durable: boolean;
}

/** A place in the computer's stream of events. */
export interface CheckpointCursor {
  readonly boot: string;
  readonly scope: string;
  readonly seq: number;
}

/** References by the entry ids of their facts. */
type SnapshotEntries = Readonly<Record<string, SnapshotReference>>;

export interface SnapshotManifest {
  readonly schema: typeof SCHEMA;
  readonly ownerKey: string;
  readonly generation: string;
  readonly savedAt: number;
  readonly entries: SnapshotEntries;
  readonly cursor?: CheckpointCursor;
}

export interface SnapshotFact extends SnapshotSelection {
  readonly schema: typeof SCHEMA;
  readonly ownerKey: string;
  readonly savedAt: number;
  readonly data: unknown;
}

/** The store's own refusals. Failures of the storage below pass through as they are. */
export class SnapshotIntegrityError extends CodedError {
  constructor(code = 'snapshot_integrity') {
    super(code);
    this.name = 'SnapshotIntegrityError';
  }
}

const DAMAGED: readonly unknown[] = ['snapshot_integrity', 'snapshot_manifest_integrity'];

/** A manifest is not what was written there. Another try finds the same. */
export const isDamage = (error: unknown) => error instanceof SnapshotIntegrityError && DAMAGED.includes(error.code);

const snapshotHash = sha256HexOfText;

/**
 * What this app keeps in step with one computer lies under an owner of its own, apart from all else of that computer. With another
 * number here no older copy is read any more.
 */
export const controlSnapshotOwner = (ownerKey: string) => JSON.stringify([ownerKey, 'control-plane-v3']);

export const entryIdOf = ({ domain, key }: SnapshotSelection) => JSON.stringify([domain, key]);
export const protectedEntryIdOf = (owner: string, { domain, key }: SnapshotSelection) => JSON.stringify([owner, domain, key]);
export const manifestKeyOf = (ownerKey: string) => MANIFEST_PREFIX + snapshotHash(ownerKey);
export const changesKeyOf = (ownerKey: string) => `${manifestKeyOf(ownerKey)}.changes`;
export const factKeyOf = (ownerKey: string, generation: string, entryId: string) =>
  `${FACT_PREFIX}${snapshotHash(ownerKey)}.${generation}.${snapshotHash(entryId)}`;

/** The names that a fact may have; refuses before anything is done. */
export function checkIdentity(ownerKey: string, selections: readonly SnapshotSelection[]): void {
  const valid = selections.every(
    ({ domain, key }) => isShort(ownerKey, 4096) && /^[a-z][\w.:-]{0,63}$/i.test(domain) && isShort(key, 2048),
  );
  if (!valid) throw new SnapshotIntegrityError('snapshot_identity_invalid');
}

const isShort = (text: string, limit: number) => text !== '' && text.length <= limit;

/** The JSON text of a fact's data and its length in UTF-8, which a large value is asked for only once. */
export interface FactData {
  readonly text: string;
  readonly bytes: number;
}

export function encodeFact(ownerKey: string, { domain, key }: SnapshotSelection, savedAt: number, data: FactData): FactData {
  const names = `"ownerKey":${JSON.stringify(ownerKey)},"domain":${JSON.stringify(domain)},"key":${JSON.stringify(key)}`;
  const head = `{"schema":${SCHEMA},${names},"savedAt":${savedAt},"data":`;
  return { text: `${head}${data.text}}`, bytes: utf8ByteLength(head) + data.bytes + 1 };
}

/** The fact that a text holds, provided that it is the one the reference means. */
export function parseFact(text: string, reference: SnapshotReference): SnapshotFact {
  const fact = parseRecord(text);
  const fits =
    fact['schema'] === SCHEMA &&
    'data' in fact &&
    (['ownerKey', 'domain', 'key', 'savedAt'] as const).every((name) => fact[name] === reference[name]);
  if (!fits) throw new SnapshotIntegrityError();
  return fact as unknown as SnapshotFact;
}

/** The text of what has changed. It belongs to the manifest of the generation `base`; beside any other it says nothing. */
interface ManifestChanges extends Omit<SnapshotManifest, 'entries'> {
  readonly base: string;
  /** Null for what is gone. */
  readonly entries: Readonly<Record<string, SnapshotReference | null>>;
}

/** What makes `next` of a manifest. */
export function changesOf({ generation: base, entries }: SnapshotManifest, next: SnapshotManifest): ManifestChanges {
  const ids = new Set([...Object.keys(entries), ...Object.keys(next.entries)]);
  const changed = [...ids].filter((id) => !sameReference(entries[id], next.entries[id]));
  return { ...next, base, entries: Object.fromEntries(changed.map((id) => [id, next.entries[id] ?? null])) };
}

function withChanges(manifest: JsonRecord, text: string | null): JsonRecord {
  const { base, ...changes } = text === null ? {} : (parseRecord(text) as Unchecked<ManifestChanges>);
  if (base === undefined || base !== manifest['generation']) return manifest;
  const { cursor: _, ...known } = manifest;
  const entries = Object.entries({ ...fieldsOf(known['entries']), ...fieldsOf(changes.entries) });
  return { ...known, ...changes, entries: Object.fromEntries(entries.filter(([, entry]) => entry !== null)) };
}

/** Older versions marked every session that the computer had deleted, for good. Whatever nobody names goes from the storage by itself. */
const isLeftover = ([, { domain, key }]: [string, SnapshotReference]) => domain === 'sync' && key.startsWith('deleted:');

/** The manifest as it was written, and as it is in force. */
export function parseManifest(text: string, changes: string | null, ownerKey: string) {
  const written = parseRecord(text);
  const manifest = withChanges(written, changes);
  const { schema, generation, savedAt, entries, cursor } = manifest as Unchecked<SnapshotManifest>;
  const valid =
    schema === SCHEMA &&
    manifest['ownerKey'] === ownerKey &&
    typeof generation === 'string' &&
    isAmount(savedAt) &&
    isRecord(entries) &&
    Object.entries(entries).every(([id, entry]) => isReference(entry) && entry.ownerKey === ownerKey && entryIdOf(entry) === id) &&
    (cursor === undefined || isCursor(cursor));
  if (!valid) throw new SnapshotIntegrityError('snapshot_manifest_integrity');
  const sound = manifest as unknown as SnapshotManifest;
  const named = Object.entries(sound.entries).filter((entry) => !isLeftover(entry));
  return { written: written as unknown as SnapshotManifest, content: { ...sound, entries: Object.fromEntries(named) } };
}

/** Whose manifest a text is; nobody's when it is none. */
export const ownerOfManifest = (text: string | null): string | null => {
  const owner = parseJson(/^\{"schema":\d+,"ownerKey":("(?:[^"\\]|\\.)*")/.exec(text ?? '')?.[1] ?? '');
  return isText(owner) ? owner : null;
};

interface StoredPart {
  /** The digest that stands for the owner. */
  readonly owner: string;
  readonly kind: 'manifest' | 'changes' | 'fact';
}

/** What lies under a key, if that is any of a checkpoint. */
export function partIn(storageKey: string): StoredPart | null {
  const [, manifest, owner, rest] = /^orvo\.mobile\.snapshot(-manifest)?\.v1\.([0-9a-f]{64})(?:\.(.+))?$/.exec(storageKey) ?? [];
  if (owner === undefined) return null;
  if (manifest !== undefined) return { owner, kind: rest === undefined ? 'manifest' : 'changes' };
  return rest === undefined ? null : { owner, kind: 'fact' };
}

export function isCursor(value: unknown): value is CheckpointCursor {
  if (!isRecord(value)) return false;
  const { boot, scope, seq } = value;
  return typeof boot === 'string' && boot !== '' && typeof scope === 'string' && isWhole(seq);
}

export function sameCursor(a: CheckpointCursor | undefined, b: CheckpointCursor | undefined): boolean {
  return a?.boot === b?.boot && a?.scope === b?.scope && a?.seq === b?.seq;
}

export function sameReference(a: SnapshotReference | undefined, b: SnapshotReference | undefined): boolean {
  return a === b || (a !== undefined && b !== undefined && referenceFields.every((field) => a[field] === b[field]));
}

const referenceFields = ['storageKey', 'ownerKey', 'domain', 'key', 'savedAt', 'bytes', 'hash', 'durable'] as const;

function isReference(value: unknown): value is SnapshotReference {
  if (!isRecord(value)) return false;
  const { storageKey, ownerKey, domain, key, savedAt, bytes, hash, durable } = value as Unchecked<SnapshotReference>;
  return (
    typeof storageKey === 'string' &&
    /^orvo\.mobile\.snapshot\.v1\.[\w.-]+$/.test(storageKey) &&
    typeof ownerKey === 'string' &&
    typeof domain === 'string' &&
    typeof key === 'string' &&
    isAmount(savedAt) &&
    isAmount(bytes) &&
    bytes <= SNAPSHOT_MAX_BYTES &&
    isSha256(hash) &&
    typeof durable === 'boolean'
  );
}

const isAmount = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value) && value >= 0;

function parseRecord(text: string): JsonRecord {
  const value = parseJson(text);
  if (!isRecord(value)) throw new SnapshotIntegrityError();
  return value;
}
