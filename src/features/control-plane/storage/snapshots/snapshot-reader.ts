// Reads manifests and facts, and believes neither without proof. What turns out damaged makes older receipts void.
import { abortError } from '../../../../../lib/coded-error';
import { utf8ByteLength } from '../../../../../lib/utf8';
import type { CheckpointObservation } from './checkpoint-observation';
import { entryIdOf, isDigest, manifestKeyOf, parseFact, parseManifest } from '../model/snapshot-format';
import { sameManifest, sameReference, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotFact, SnapshotManifest, SnapshotReference } from '../model/snapshot-format';
import { distrust } from './snapshot-coordinator';
import type { SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';

const PARALLEL_READERS = 2;

export interface SnapshotReader {
  /** The owner's checkpoint; undefined when it has none. */
  manifest(ownerKey: string): Promise<SnapshotManifest | undefined>;
  fact(reference: SnapshotReference, observation?: CheckpointObservation, signal?: AbortSignal): Promise<SnapshotFact>;
  /** Reads every fact, two at a time, and fails with the first failure. `onRead` is not called after it. */
  facts(
    references: readonly SnapshotReference[],
    observation: CheckpointObservation,
    signal?: AbortSignal,
    onRead?: (fact: SnapshotFact) => void,
  ): Promise<void>;
}

export function createSnapshotReader(io: SnapshotIO, shared: SnapshotCoordinator): SnapshotReader {
  /** What is believed of the owner now; `withdraw` ends that belief, unless a commit has changed it since. */
  const captureBelief = (ownerKey: string) => {
    const manifest = shared.stored.manifests.get(ownerKey);
    const withdraw = () => {
      if (manifest !== undefined && shared.stored.manifests.get(ownerKey) === manifest) distrust(shared, ownerKey);
    };
    return { manifest, withdraw };
  };

  const readFact = async (reference: SnapshotReference, observation?: CheckpointObservation, signal?: AbortSignal) => {
    const { storageKey, bytes, hash } = reference;
    const read = () => io.readWithHash(storageKey);
    const { value, digest } = await (observation?.measure('reference-read-hash', 1, bytes, read) ?? read());
    checkSignal(signal);
    if (value === null ? digest !== null : !isDigest(digest)) throw new SnapshotIntegrityError('snapshot_read_hash_invalid');
    if (value === null || digest !== hash || utf8ByteLength(value) !== bytes) {
      throw new SnapshotIntegrityError('snapshot_reference_integrity');
    }
    const fact = parseFact(value, reference);
    shared.stored.facts.set(storageKey, reference);
    return fact;
  };

  const reader: SnapshotReader = {
    async manifest(ownerKey) {
      const believed = captureBelief(ownerKey);
      try {
        const text = await io.read(manifestKeyOf(ownerKey));
        const manifest = text === null ? undefined : parseManifest(text, ownerKey);
        const isExpected = manifest !== undefined && believed.manifest !== undefined && sameManifest(believed.manifest, manifest);
        if (!isExpected) believed.withdraw();
        return manifest;
      } catch (error) {
        believed.withdraw();
        throw error;
      }
    },

    async fact(reference, observation, signal) {
      const believed = captureBelief(reference.ownerKey);
      checkSignal(signal);
      try {
        return await readFact(reference, observation, signal);
      } catch (error) {
        if (signal?.aborted === true) throw error;
        shared.stored.facts.delete(reference.storageKey);
        if (sameReference(believed.manifest?.entries[entryIdOf(reference)], reference)) believed.withdraw();
        throw error;
      }
    },

    async facts(references, observation, signal, onRead) {
      const waiting = references.values();
      const failures: unknown[] = [];
      const isWhole = () => failures.length === 0;
      const readOn = async () => {
        try {
          while (isWhole()) {
            checkSignal(signal);
            const { value: reference } = waiting.next();
            if (reference === undefined) return;
            const fact = await reader.fact(reference, observation, signal);
            if (isWhole()) onRead?.(fact);
          }
        } catch (error) {
          failures.push(error);
        }
      };
      await Promise.all(Array.from({ length: Math.min(PARALLEL_READERS, references.length) }, readOn));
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
