// Applies changes to an owner's checkpoint in one step: a reader sees the old one or the new one, never a mixture.
//
//   index, listing the new facts -> facts -> proof of every fact -> manifest: now the new checkpoint is in force
//
// Wherever this breaks off, every fact that lies in storage is listed, and a later commit cleans up.
import type { Clock } from '../../../../../lib/clock';
import type { Random } from '../../../../../lib/random';
import { utf8ByteLength } from '../../../../../lib/utf8';
import type { CheckpointObservation } from './checkpoint-observation';
import { isRemoval } from '../model/snapshot-change';
import type { SnapshotChange, SnapshotCommitOptions, SnapshotReceipt } from '../model/snapshot-change';
import { checkIdentity, indexText, isCursor, parseIndex, protectedEntryIdOf, sameCursor } from '../model/snapshot-format';
import { sameReference, SNAPSHOT_INDEX_KEY, SnapshotIntegrityError } from '../model/snapshot-format';
import type { SnapshotCursor, SnapshotLimits, SnapshotManifest, SnapshotReference, SnapshotSelection } from '../model/snapshot-format';
import type { SnapshotCleaner } from './snapshot-cleaner';
import type { SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';
import { createPrune } from './snapshot-pruner';
import { createSnapshotPublisher, ownerPublication, retireUnusedOwners } from './snapshot-publisher';
import type { SnapshotReader } from './snapshot-reader';
import type { SnapshotReceipts } from './snapshot-receipts';
import { captureChange, stageChanges } from './snapshot-staging';
import type { StagedCommit } from './snapshot-staging';

export interface CommitterDeps {
  readonly io: SnapshotIO;
  readonly shared: SnapshotCoordinator;
  readonly reader: SnapshotReader;
  readonly cleaner: SnapshotCleaner;
  readonly issue: SnapshotReceipts['issue'];
  readonly limits: SnapshotLimits;
  readonly clock: Clock;
  readonly random: Random;
  readonly observe: () => CheckpointObservation;
}

export interface SnapshotCommitter {
  /** Answers the checkpoint that is now in force. */
  commit(ownerKey: string, changes: readonly SnapshotChange[], options?: SnapshotCommitOptions): Promise<SnapshotManifest>;
  /** The receipt comes with one hold, which belongs to the caller. */
  commitWithReceipt(
    ownerKey: string,
    changes: readonly SnapshotChange[],
    options?: SnapshotCommitOptions,
  ): Promise<{ readonly manifest: SnapshotManifest; readonly receipt: SnapshotReceipt }>;
}

interface Stamp {
  readonly schema: 1;
  readonly ownerKey: string;
  readonly generation: string;
  readonly savedAt: number;
}

interface CheckpointWrite {
  readonly stamp: Stamp;
  readonly previous: SnapshotManifest | undefined;
  readonly staged: StagedCommit;
  readonly cursor: SnapshotCursor | undefined;
  readonly observation: CheckpointObservation;
}

export function createSnapshotCommitter(deps: CommitterDeps): SnapshotCommitter {
  const { io, shared, reader, cleaner, issue, limits, clock, random, observe } = deps;
  const publisher = createSnapshotPublisher(io, shared, limits.text);

  const stampOf = (ownerKey: string): Stamp => {
    const savedAt = clock.wall();
    const generation = `${savedAt.toString(36)}-${++shared.generations}-${random().toString(36).slice(2, 10)}`;
    return { schema: 1, ownerKey, generation, savedAt };
  };

  const publish = async (
    stamp: Stamp,
    entries: SnapshotManifest['entries'],
    cursor: SnapshotCursor | undefined,
    observation: CheckpointObservation,
  ) => {
    const manifest: SnapshotManifest = { ...stamp, entries, ...(cursor === undefined ? {} : { cursor }) };
    await publisher.publish(manifest, observation);
    return manifest;
  };

  const prune = createPrune({
    ...deps,
    async republish({ ownerKey, entries }, without, observation) {
      const { [without]: _, ...rest } = entries;
      await publish(stampOf(ownerKey), rest, undefined, observation);
    },
  });

  /** What this process has read once and found whole is not read again: facts never change. */
  const prove = async (references: readonly SnapshotReference[], observation: CheckpointObservation) => {
    const unproven = references.filter((reference) => !sameReference(shared.verified.get(reference.storageKey), reference));
    await observation.run('reference-validation', unproven.length, sumOfBytes(unproven), () => reader.facts(unproven, observation));
  };

  /** Writes the new facts and the manifest that names them. Answers the owner's facts that it no longer names. */
  const write = async ({ stamp, previous, staged, cursor, observation }: CheckpointWrite) => {
    const { ownerKey } = stamp;
    const { entries, facts } = staged;
    const records = parseIndex(await observation.run('index-read', 1, 0, () => io.read(SNAPSHOT_INDEX_KEY)));
    for (const [storageKey, { reference }] of facts) {
      records.set(storageKey, reference);
      shared.staged.add(storageKey);
    }
    const dropped = await prune({ records, entries, ownerKey, previous, observation });
    const index = indexText(records);
    await observation.run('index-publish', records.size, utf8ByteLength(index), () => publisher.write(SNAPSHOT_INDEX_KEY, index));
    const written = [...facts.values()].map(({ reference }) => reference);
    await observation.run('fact-write', facts.size, sumOfBytes(written), async () => {
      // Asked for together, they wait for the disk once. None may still be on its way when this commit ends.
      const writes = await Promise.allSettled(Array.from(facts, ([storageKey, { text }]) => io.write(storageKey, text)));
      for (const one of writes) if (one.status === 'rejected') throw one.reason;
    });
    await prove([...entries.values()], observation);
    const manifest = await publish(stamp, Object.fromEntries(entries), dropped ? undefined : cursor, observation);
    const named = new Set([...entries.values()].map(({ storageKey }) => storageKey));
    const stale = [...records.values()].filter((record) => record.ownerKey === ownerKey && !named.has(record.storageKey));
    return { manifest, stale };
  };

  const commitResult = async <Answer>(
    ownerKey: string,
    changes: readonly SnapshotChange[],
    { cursor, retain = [] }: SnapshotCommitOptions,
    held: readonly SnapshotSelection[],
    answer: (manifest: SnapshotManifest) => Answer,
  ): Promise<Answer> => {
    checkIdentity(ownerKey, [...changes, ...retain]);
    if (cursor !== undefined && cursor !== null && !isCursor(cursor)) throw new SnapshotIntegrityError('snapshot_cursor_invalid');
    const captured = changes.map(captureChange);
    const observation = observe();
    const endTransaction = observation.start('transaction', changes.length);
    const endQueue = observation.start('queue', 1);

    return shared.commits.run(async () => {
      endQueue();
      const leases = held.map((selection) => shared.entryLeases.take(protectedEntryIdOf(ownerKey, selection)));
      const endPrepare = observation.start('prepare', changes.length);
      let stale: readonly SnapshotReference[] = [];
      try {
        const previous = await reader.manifest(ownerKey);
        const stamp = stampOf(ownerKey);
        const staged = await stageChanges({ io, largestText: limits.text, previous, observation, ...stamp }, captured);
        endPrepare();
        const kept = changes.some(isRemoval) ? undefined : previous?.cursor;
        const nextCursor = cursor === undefined ? kept : (cursor ?? undefined);
        let manifest = previous;
        if (manifest === undefined || staged.facts.size > 0 || staged.removed) {
          ({ manifest, stale } = await write({ stamp, previous, staged, cursor: nextCursor, observation }));
        } else {
          await prove(Object.values(manifest.entries), observation);
          if (!sameCursor(nextCursor, manifest.cursor)) manifest = await publish(stamp, manifest.entries, nextCursor, observation);
        }
        Object.assign(ownerPublication(shared, ownerKey), { manifest, known: true });
        observation.published();
        endTransaction();
        return answer(manifest);
      } catch (error) {
        endPrepare('error');
        endTransaction('error');
        throw error;
      } finally {
        shared.staged.clear();
        for (const release of leases) release();
        for (const reference of stale) cleaner.queue(reference, observation);
        retireUnusedOwners(shared);
      }
    });
  };

  return {
    commit: (ownerKey, changes, options = {}) => commitResult(ownerKey, changes, options, [], (manifest) => manifest),
    commitWithReceipt(ownerKey, changes, options = {}) {
      const retain = [...(options.retain ?? [])];
      const named = changes.map((change) => ({
        domain: change.domain,
        key: change.key,
        ...(isRemoval(change) ? { remove: true as const } : {}),
      }));
      return commitResult(ownerKey, changes, options, retain, (manifest) => ({
        manifest,
        receipt: issue(manifest, named, retain),
      }));
    },
  };
}

const sumOfBytes = (references: readonly SnapshotReference[]) => references.reduce((sum, { bytes }) => sum + bytes, 0);
