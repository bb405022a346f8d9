// Reads manifests and facts, and believes neither without proof. What turns out damaged makes older receipts void.
import { abortError } from '../../../../../lib/coded-error';
import { isSha256 } from '../../../../../lib/sha256';
import { utf8ByteLength } from '../../../../../lib/utf8';
import {
  changesKeyOf,
  entryIdOf,
  isDamage,
  manifestKeyOf,
  ownerOfManifest,
  parseFact,
  parseManifest,
  partIn,
  sameReference,
  SnapshotIntegrityError,
} from '../model/snapshot-format';
import type { SnapshotFact, SnapshotManifest, SnapshotReference } from '../model/snapshot-format';
import { distrust } from './snapshot-coordinator';
import type { KnownManifest, SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';

/** Large facts are read two at a time, since the phone's memory is small; the usual ones need not wait for each other so long. */
const readersFor = (references: readonly SnapshotReference[]) =>
  Math.min(references.length, references.some(({ bytes }) => bytes > 1_048_576) ? 2 : 8);

/** A damaged manifest is none. */
export const orNothing = (error: unknown): undefined => {
  if (!isDamage(error)) throw error;
};

export interface SnapshotReader {
  /** The owner's checkpoint; undefined when it has none. */
  manifest(ownerKey: string): Promise<SnapshotManifest | undefined>;
  /** The same for commits, which put manifests in force one after another: what they find is known from then on. */
  manifestInForce(ownerKey: string): Promise<SnapshotManifest | undefined>;
  /** Of all owners, by their digests; undefined where it is damaged. With the keys of everything that lay there before. */
  allManifests(): Promise<{ readonly keys: readonly string[]; readonly manifests: ReadonlyMap<string, SnapshotManifest | undefined> }>;
  readReference(reference: SnapshotReference, signal?: AbortSignal): Promise<SnapshotFact>;
  /** In their order. Fails with the first failure. */
  readReferences(references: readonly SnapshotReference[], signal?: AbortSignal): Promise<readonly SnapshotFact[]>;
}

export function createSnapshotReader(io: SnapshotIO, shared: SnapshotCoordinator): SnapshotReader {
  /** What is believed of the owner now; `withdraw` ends that belief, unless a commit has changed it since. */
  const captureBelief = (ownerKey: string) => {
    const known = shared.manifests.get(ownerKey);
    const withdraw = () => {
      if (known !== undefined && shared.manifests.get(ownerKey) === known) distrust(shared, ownerKey);
    };
    return { known, withdraw };
  };

  /** A start loads many facts of an owner, each through the same manifest. */
  const lastRead = new Map<string, KnownManifest>();

  const readManifest = async (ownerKey: string): Promise<KnownManifest | undefined> => {
    const { known, withdraw } = captureBelief(ownerKey);
    try {
      // In this order: changes may belong to a manifest that is gone, but never to one that is still to come.
      const changes = await io.read(changesKeyOf(ownerKey));
      const text = await io.read(manifestKeyOf(ownerKey));
      const isRead = (one: KnownManifest | undefined) => one?.text === text && one.changes === changes;
      if (!isRead(known)) withdraw();
      if (text === null) return undefined;
      const parsed = [known, lastRead.get(ownerKey)].find(isRead);
      const found = parsed ?? { text, changes, ...parseManifest(text, changes, ownerKey) };
      lastRead.set(ownerKey, found);
      return found;
    } catch (error) {
      withdraw();
      throw error;
    }
  };

  const readFact = async (reference: SnapshotReference, signal?: AbortSignal) => {
    const { value, digest } = await io.readWithHash(reference.storageKey);
    checkSignal(signal);
    if (digest !== null && !isSha256(digest)) throw new SnapshotIntegrityError('snapshot_read_hash_invalid');
    const text = value ?? '';
    if (digest !== reference.hash || utf8ByteLength(text) !== reference.bytes)
      throw new SnapshotIntegrityError('snapshot_reference_integrity');
    return parseFact(text, reference);
  };

  const reader: SnapshotReader = {
    manifest: async (ownerKey) => (await readManifest(ownerKey))?.content,
    async manifestInForce(ownerKey) {
      const found = await readManifest(ownerKey);
      if (found !== undefined) shared.manifests.set(ownerKey, found);
      return found?.content;
    },

    async allManifests() {
      const keys = await io.keys();
      const manifests = new Map<string, SnapshotManifest | undefined>();
      for (const key of keys) {
        const part = partIn(key);
        if (part?.kind !== 'manifest') continue;
        const owner = ownerOfManifest(await io.read(key));
        const isOwn = owner !== null && manifestKeyOf(owner) === key;
        manifests.set(part.owner, isOwn ? await reader.manifestInForce(owner).catch(orNothing) : undefined);
      }
      return { keys, manifests };
    },

    async readReference(reference, signal) {
      const believed = captureBelief(reference.ownerKey);
      checkSignal(signal);
      try {
        return await readFact(reference, signal);
      } catch (error) {
        const isInForce = sameReference(believed.known?.content.entries[entryIdOf(reference)], reference);
        if (signal?.aborted !== true && isInForce) believed.withdraw();
        throw error;
      }
    },

    async readReferences(references, signal) {
      const waiting = references.entries();
      const facts: SnapshotFact[] = [];
      const failures: unknown[] = [];
      const readOn = async () => {
        for (const [at, reference] of waiting) {
          if (failures.length > 0) return;
          try {
            facts[at] = await reader.readReference(reference, signal);
          } catch (error) {
            failures.push(error);
          }
        }
      };
      await Promise.all(Array.from({ length: readersFor(references) }, readOn));
      if (failures.length > 0) throw failures[0];
      checkSignal(signal);
      return facts;
    },
  };
  return reader;
}

export function checkSignal(signal: AbortSignal | undefined): void {
  if (signal?.aborted !== true) return;
  throw signal.reason instanceof Error ? signal.reason : abortError('snapshot_read_cancelled');
}
