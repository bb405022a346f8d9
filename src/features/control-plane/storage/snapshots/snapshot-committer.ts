// Applies changes to an owner's checkpoint in one step: a reader sees the old one or the new one, never a mixture.
//
//   index, listing the new facts, and the facts -> proof of every fact -> manifest: now the new checkpoint is in force
//
// Wherever this breaks off, every fact that lies in storage is listed, and a later commit cleans up.
import type { Clock } from '../../../../../lib/clock';
import type { Random } from '../../../../../lib/random';
import { isRemoval } from '../model/snapshot-change';
import type { SnapshotChange, SnapshotCommitOptions, SnapshotReceipt } from '../model/snapshot-change';
import {
  checkIdentity,
  indexText,
  isCursor,
  isDamage,
  parseIndex,
  protectedEntryIdOf,
  sameCursor,
  sameReference,
  SNAPSHOT_INDEX_KEY,
  SnapshotIntegrityError,
} from '../model/snapshot-format';
import type {
  CheckpointCursor,
  SnapshotLimits,
  SnapshotManifest,
  SnapshotRecords,
  SnapshotReference,
  SnapshotSelection,
} from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import type { SnapshotCleaner } from './snapshot-cleaner';
import type { Known, SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';
import { createPrune } from './snapshot-pruner';
import { createSnapshotPublisher, retireUnusedOwners } from './snapshot-publisher';
import type { SnapshotReader } from './snapshot-reader';
import type { SnapshotReceipts } from './snapshot-receipts';
import { captureChange, stageChanges } from './snapshot-staging';
import type { StagedCommit } from './snapshot-staging';

interface CommitterDeps {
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

/** What a commit builds on. */
interface Ground {
  readonly previous: SnapshotManifest | undefined;
  /** As it lies in storage; null for none, or none that can be read. */
  readonly index: string | null;
}

interface CheckpointWrite extends Ground {
  readonly stamp: Stamp;
  readonly staged: StagedCommit;
  readonly cursor: CheckpointCursor | undefined;
  readonly observation: CheckpointObservation;
}

export function createSnapshotCommitter(deps: CommitterDeps): SnapshotCommitter {
  const { io, shared, reader, cleaner, issue, limits, clock, random, observe } = deps;
  const publisher = createSnapshotPublisher(io, shared, limits.text);
  let lastIndex: Known<SnapshotRecords> | undefined;

  const stampOf = (ownerKey: string): Stamp => {
    const savedAt = clock.wall();
    const generation = `${savedAt.toString(36)}-${++shared.generations}-${random().toString(36).slice(2, 10)}`;
    return { schema: 1, ownerKey, generation, savedAt };
  };

  const publish = async (
    stamp: Stamp,
    entries: SnapshotManifest['entries'],
    cursor: CheckpointCursor | undefined,
    observation: CheckpointObservation,
  ) => {
    const manifest: SnapshotManifest = { ...stamp, entries, ...(cursor === undefined ? {} : { cursor }) };
    await publisher.publishOwner(manifest, observation);
    return manifest;
  };

  const prune = createPrune({
    ...deps,
    async republish({ ownerKey, entries }, without, observation) {
      const { [without]: _, ...rest } = entries;
      await publish(stampOf(ownerKey), rest, undefined, observation);
    },
  });

  /** Reads the facts that this process has not yet found whole. They never change, so once is enough. */
  const prove = async (references: readonly SnapshotReference[], observation: CheckpointObservation) => {
    const unproven = references.filter((reference) => !sameReference(shared.stored.facts.get(reference.storageKey), reference));
    await observation.run('reference-validation', unproven.length, sumOfBytes(unproven), () => reader.verifyReferences(unproven));
  };

  const recordsIn = (index: string | null) => (index !== null && index === lastIndex?.text ? lastIndex.content : parseIndex(index));

  /** Writes the new facts and the manifest that names them; then whatever it does not name can go. */
  const write = async ({ stamp, previous, index, staged, cursor, observation }: CheckpointWrite) => {
    const { entries, facts } = staged;
    const written = facts.map(({ reference }) => reference);
    let unnamed: readonly SnapshotReference[] = [];
    try {
      const records = new Map(recordsIn(index));
      // All of them: the index may have been begun anew.
      for (const reference of entries.values()) records.set(reference.storageKey, reference);
      for (const { storageKey } of written) shared.stagedInFlight.add(storageKey);
      const dropped = await prune({ ownerKey: stamp.ownerKey, records, entries, previous, observation });
      const nextIndex = { text: indexText(records), content: records };
      const texts = new Map([[SNAPSHOT_INDEX_KEY, nextIndex.text]]);
      for (const { reference, text } of facts) texts.set(reference.storageKey, text);
      unnamed = written;
      await observation.run('fact-write', facts.length, sumOfBytes(written), () => publisher.verifiedWrite(texts));
      lastIndex = nextIndex;
      for (const reference of written) shared.stored.facts.set(reference.storageKey, reference);
      await prove([...entries.values()], observation);
      const manifest = await publish(stamp, Object.fromEntries(entries), dropped ? undefined : cursor, observation);
      const named = new Set(Array.from(entries.values(), ({ storageKey }) => storageKey));
      unnamed = [...records.values()].filter(({ ownerKey, storageKey }) => ownerKey === stamp.ownerKey && !named.has(storageKey));
      return manifest;
    } finally {
      shared.stagedInFlight.clear();
      for (const reference of unnamed) cleaner.queueCleanup(reference, observation);
    }
  };

  /** Read anew each time: another page of the app may have committed meanwhile. */
  const groundOf = async (ownerKey: string, observation: CheckpointObservation): Promise<Ground> => {
    const [previous, index] = await Promise.all([
      reader.manifestInForce(ownerKey),
      observation.run('index-read', 1, 0, () => io.read(SNAPSHOT_INDEX_KEY)),
    ]);
    return { previous, index };
  };

  /** The same without what is damaged. */
  const soundGroundOf = async (ownerKey: string): Promise<Ground> => {
    const orNothing = (error: unknown) => {
      if (!isDamage(error)) throw error;
      return undefined;
    };
    const index = await io.read(SNAPSHOT_INDEX_KEY);
    const isWhole = (await Promise.resolve(index).then(parseIndex).catch(orNothing)) !== undefined;
    const ground = { previous: undefined, index: isWhole ? index : null };
    const manifest = await reader.manifestInForce(ownerKey).catch(orNothing);
    if (manifest === undefined) return ground;
    const entries: [string, SnapshotReference][] = [];
    for (const [id, reference] of Object.entries(manifest.entries))
      if ((await reader.readReference(reference).catch(orNothing)) !== undefined) entries.push([id, reference]);
    // It may cover events whose facts are gone.
    const { cursor: _, ...lasting } = manifest;
    return { ...ground, previous: { ...lasting, entries: Object.fromEntries(entries) } };
  };

  const commitResult = async <Answer>(
    ownerKey: string,
    changes: readonly SnapshotChange[],
    options: SnapshotCommitOptions,
    held: readonly SnapshotSelection[],
    answer: (manifest: SnapshotManifest) => Answer,
    isMending = false,
  ): Promise<Answer> => {
    const { cursor, retain = [], isCopy = false } = options;
    checkIdentity(ownerKey, [...changes, ...retain]);
    if (cursor !== undefined && cursor !== null && !isCursor(cursor)) throw new SnapshotIntegrityError('snapshot_cursor_invalid');
    // As they are now: a cursor that moved on while the commit waits would cover events whose facts it does not have.
    const reached = cursor ? { boot: cursor.boot, scope: cursor.scope, seq: cursor.seq } : cursor;
    const captured = changes.map(captureChange);
    const observation = observe();
    const endTransaction = observation.start('transaction', changes.length);
    const endQueue = observation.start('queue', 1);

    return io
      .takeTurn(async () => {
        endQueue();
        const leases = held.map((selection) => shared.entryLeases.take(protectedEntryIdOf(ownerKey, selection)));
        const endPrepare = observation.start('prepare', changes.length);
        try {
          const { previous, index } = await (isMending ? soundGroundOf(ownerKey) : groundOf(ownerKey, observation));
          const stamp = stampOf(ownerKey);
          const staged = await stageChanges({ io, largestText: limits.text, isCopy, previous, observation, ...stamp }, captured);
          endPrepare();
          const kept = captured.some(({ remove }) => remove) ? undefined : previous?.cursor;
          const nextCursor = reached === undefined ? kept : (reached ?? undefined);
          let manifest = previous;
          if (manifest === undefined || isMending || staged.facts.length > 0 || staged.removed) {
            manifest = await write({ stamp, previous, index, staged, cursor: nextCursor, observation });
          } else {
            await prove(Object.values(manifest.entries), observation);
            if (!sameCursor(nextCursor, manifest.cursor)) manifest = await publish(stamp, manifest.entries, nextCursor, observation);
          }
          observation.published();
          endTransaction();
          return answer(manifest);
        } catch (error) {
          endPrepare('error');
          endTransaction('error');
          throw error;
        } finally {
          for (const release of leases) release();
          retireUnusedOwners(shared);
        }
      })
      .catch((error: unknown) => {
        if (!isCopy || isMending || !isDamage(error)) throw error;
        return commitResult(ownerKey, changes, options, held, answer, true);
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
