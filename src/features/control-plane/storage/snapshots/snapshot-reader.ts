// Reads manifests and facts, and believes neither without proof. What turns out damaged makes older receipts void.
import { abortError } from '../../../../../lib/coded-error';
import { isSha256 } from '../../../../../lib/sha256';
import { utf8ByteLength } from '../../../../../lib/utf8';
import {
  entryIdOf,
  factHead,
  manifestKeyOf,
  parseFact,
  parseManifest,
  sameReference,
  SnapshotIntegrityError,
} from '../model/snapshot-format';
import type { SnapshotFact, SnapshotManifest, SnapshotReference } from '../model/snapshot-format';
import { distrust } from './snapshot-coordinator';
import type { Known, SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';

/** Large facts are read two at a time, since the phone's memory is small; the usual ones need not wait for each other so long. */
const readersFor = (references: readonly SnapshotReference[]) =>
  Math.min(references.length, references.some(({ bytes }) => bytes > 1_048_576) ? 2 : 8);

export interface SnapshotReader {
  /** The owner's checkpoint; undefined when it has none. */
  manifest(ownerKey: string): Promise<SnapshotManifest | undefined>;
  /** The same for commits, which put manifests in force one after another: what they find is known from then on. */
  manifestInForce(ownerKey: string): Promise<SnapshotManifest | undefined>;
  readReference(reference: SnapshotReference, signal?: AbortSignal): Promise<SnapshotFact>;
  /** Finds every fact whole, or fails with the first failure. Only the wanted ones are handed out. */
  verifyReferences(references: readonly SnapshotReference[], options?: ProveOptions): Promise<void>;
}

interface ProveOptions {
  readonly signal?: AbortSignal | undefined;
  /** By entry id. */
  readonly wanted?: ReadonlySet<string>;
  readonly onRead?: (fact: SnapshotFact) => void;
}

export function createSnapshotReader(io: SnapshotIO, shared: SnapshotCoordinator): SnapshotReader {
  /** What is believed of the owner now; `withdraw` ends that belief, unless a commit has changed it since. */
  const captureBelief = (ownerKey: string) => {
    const known = shared.stored.manifests.get(ownerKey);
    const withdraw = () => {
      if (known !== undefined && shared.stored.manifests.get(ownerKey) === known) distrust(shared, ownerKey);
    };
    return { known, withdraw };
  };

  /** A start loads many facts of an owner, each through the same manifest. */
  const lastRead = new Map<string, Known<SnapshotManifest>>();

  const readManifest = async (ownerKey: string): Promise<Known<SnapshotManifest> | undefined> => {
    const { known, withdraw } = captureBelief(ownerKey);
    try {
      const text = await io.read(manifestKeyOf(ownerKey));
      if (text !== known?.text) withdraw();
      if (text === null) return undefined;
      const parsed = [known, lastRead.get(ownerKey)].find((one) => one?.text === text);
      const found = parsed ?? { text, content: parseManifest(text, ownerKey) };
      lastRead.set(ownerKey, found);
      return found;
    } catch (error) {
      withdraw();
      throw error;
    }
  };

  const check = ({ hash, bytes }: SnapshotReference, found: { readonly digest: string; readonly bytes: number } | null) => {
    if (found !== null && !isSha256(found.digest)) throw new SnapshotIntegrityError('snapshot_read_hash_invalid');
    if (found?.digest !== hash || found.bytes !== bytes) throw new SnapshotIntegrityError('snapshot_reference_integrity');
  };

  const readFact = async (reference: SnapshotReference, signal?: AbortSignal) => {
    const { value, digest } = await io.readWithHash(reference.storageKey);
    checkSignal(signal);
    const text = value ?? '';
    check(reference, digest === null ? null : { digest, bytes: utf8ByteLength(text) });
    return parseFact(text, reference);
  };

  const inspectFact = async (reference: SnapshotReference, signal?: AbortSignal) => {
    const head = factHead(reference.ownerKey, reference, reference.savedAt);
    const found = await io.inspect(reference.storageKey, head.length);
    checkSignal(signal);
    check(reference, found);
    if (found?.start !== head) throw new SnapshotIntegrityError();
  };

  /** Runs a reading that proves the fact. A failure ends what was believed of it, and of its owner when the fact is in force. */
  const proving = async <T>(reference: SnapshotReference, signal: AbortSignal | undefined, read: () => Promise<T>): Promise<T> => {
    const { storageKey, ownerKey } = reference;
    const believed = captureBelief(ownerKey);
    checkSignal(signal);
    try {
      const found = await read();
      shared.stored.facts.set(storageKey, reference);
      return found;
    } catch (error) {
      if (signal?.aborted === true) throw error;
      shared.stored.facts.delete(storageKey);
      if (sameReference(believed.known?.content.entries[entryIdOf(reference)], reference)) believed.withdraw();
      throw error;
    }
  };

  const reader: SnapshotReader = {
    manifest: async (ownerKey) => (await readManifest(ownerKey))?.content,
    async manifestInForce(ownerKey) {
      const found = await readManifest(ownerKey);
      if (found !== undefined) shared.stored.manifests.set(ownerKey, found);
      return found?.content;
    },

    readReference: (reference, signal) => proving(reference, signal, () => readFact(reference, signal)),

    async verifyReferences(references, { signal, wanted, onRead } = {}) {
      const waiting = references.values();
      const failures: unknown[] = [];
      const isWhole = () => failures.length === 0;
      const proveOn = async () => {
        try {
          while (isWhole()) {
            checkSignal(signal);
            const { value: reference } = waiting.next();
            if (reference === undefined) return;
            if (wanted?.has(entryIdOf(reference)) !== true) await proving(reference, signal, () => inspectFact(reference, signal));
            else {
              const fact = await reader.readReference(reference, signal);
              if (isWhole()) onRead?.(fact);
            }
          }
        } catch (error) {
          failures.push(error);
        }
      };
      await Promise.all(Array.from({ length: readersFor(references) }, proveOn));
      if (!isWhole()) throw failures[0];
      checkSignal(signal);
    },
  };
  return reader;
}

export function checkSignal(signal: AbortSignal | undefined): void {
  if (signal?.aborted !== true) return;
  throw signal.reason instanceof Error ? signal.reason : abortError('snapshot_read_cancelled');
}
