// Applies changes to an owner's checkpoint in one step: a reader sees the old one or the new one, never a mixture.
//
//   the new facts -> proof of each -> manifest: now the new checkpoint is in force
//
// Wherever this breaks off, what nobody names is deleted, if need be when the app begins anew.
import type { Clock } from '../../../../../lib/clock';
import type { Random } from '../../../../../lib/random';
import { isRemoval } from '../model/snapshot-change';
import type { SnapshotChange, SnapshotCommitOptions, SnapshotReceipt } from '../model/snapshot-change';
import { checkIdentity, isCursor, protectedEntryIdOf, sameCursor, SCHEMA, SnapshotIntegrityError } from '../model/snapshot-format';
import type { CheckpointCursor, SnapshotLimits, SnapshotManifest, SnapshotReference, SnapshotSelection } from '../model/snapshot-format';
import type { CheckpointObservation } from './checkpoint-observation';
import type { SnapshotCleaner } from './snapshot-cleaner';
import type { SnapshotCoordinator } from './snapshot-coordinator';
import type { SnapshotIO } from './snapshot-io';
import { createPrune } from './snapshot-pruner';
import { createSnapshotPublisher, retireUnusedOwners } from './snapshot-publisher';
import { orNothing, type SnapshotReader } from './snapshot-reader';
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

/**
 * What sets one manifest apart from the next. Staging and publishing get the same stamp, so both
 * work with one generation and one savedAt.
 */
type Stamp = Omit<SnapshotManifest, 'entries' | 'cursor'>;

interface CheckpointWrite {
  readonly stamp: Stamp;
  readonly previous: SnapshotManifest | undefined;
  readonly staged: StagedCommit;
  /**
   * Undefined publishes a manifest that has no cursor.
   */
  readonly cursor: CheckpointCursor | undefined;
  readonly observation: CheckpointObservation;
}

/**
 * Both kinds of commit go through commitResult: it waits for the turn, stages the captured changes
 * against the manifest in force, then calls write, or only publish when no fact changes.
 */
export function createSnapshotCommitter(deps: CommitterDeps): SnapshotCommitter {
  const { io, shared, reader, cleaner, issue, limits, clock, random, observe } = deps;
  const publisher = createSnapshotPublisher(io, shared, limits);

  const stampOf = (ownerKey: string): Stamp => {
    const savedAt = clock.wall();
    // The shared counter tells apart two stamps made in the same millisecond. For a savedAt of
    // 1000, the first count and a random of 0.5 this gives "rs-1-i".
    const generation = `${savedAt.toString(36)}-${++shared.generations}-${random().toString(36).slice(2, 10)}`;
    return { schema: SCHEMA, ownerKey, generation, savedAt };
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
    // An owner that pruning publishes anew gets a fresh stamp and loses its cursor, which would
    // otherwise cover events whose facts are gone.
    async republish(ownerKey, entries, observation) {
      await publish(stampOf(ownerKey), entries, undefined, observation);
    },
  });

  /** Writes the new facts and the manifest that names them; then whatever it does not name can go. */
  const write = async ({ stamp, previous, staged, cursor, observation }: CheckpointWrite) => {
    const { entries, facts } = staged;
    const written = facts.map(({ reference }) => reference);
    // Names what the finally block queues for deletion, and changes with progress: nothing before
    // the first write, then the new facts, and after publishing the old facts that were replaced.
    let unnamed: readonly SnapshotReference[] = [];
    try {
      // No manifest names these keys yet. While they are in the set, isInUse answers true and a
      // cleanup running alongside passes over them.
      for (const { storageKey } of written) shared.stagedInFlight.add(storageKey);
      // Must come before the facts are written: the survey deletes unnamed facts without asking
      // isInUse, so it would take the new ones for leftovers.
      await cleaner.survey();
      const dropped = await prune({ ownerKey: stamp.ownerKey, entries, observation });
      const texts = new Map(facts.map(({ reference, text }) => [reference.storageKey, text]));
      // Set before the write, since a write that fails halfway may already have stored some of the
      // facts.
      unnamed = written;
      await observation.run('fact-write', facts.length, sumOfBytes(written), () => publisher.verifiedWrite(texts));
      // Built from the map only after prune has had it. If prune dropped something, the cursor
      // goes too.
      const manifest = await publish(stamp, Object.fromEntries(entries), dropped ? undefined : cursor, observation);
      // Compares storage keys, not entry ids, because a replaced fact keeps its id. If a moves
      // from k1 to k3 while b stays at k2, only k1 is queued.
      const named = new Set(Array.from(entries.values(), ({ storageKey }) => storageKey));
      unnamed = Object.values(previous?.entries ?? {}).filter(({ storageKey }) => !named.has(storageKey));
      return manifest;
    } finally {
      // Empties the whole set, not just this commit's keys, so write may run only inside a turn of
      // io.takeTurn.
      shared.stagedInFlight.clear();
      for (const reference of unnamed) cleaner.queueCleanup(reference, observation);
    }
  };

  const commitResult = async <Answer>(
    ownerKey: string,
    changes: readonly SnapshotChange[],
    options: SnapshotCommitOptions,
    held: readonly SnapshotSelection[],
    answer: (manifest: SnapshotManifest) => Answer,
  ): Promise<Answer> => {
    const { cursor, retain = [], isCopy = false } = options;
    checkIdentity(ownerKey, [...changes, ...retain]);
    if (cursor !== undefined && cursor !== null && !isCursor(cursor)) throw new SnapshotIntegrityError('snapshot_cursor_invalid');
    // As they are now: a cursor that moved on while the commit waits would cover events whose facts it does not have.
    const reached = cursor ? { boot: cursor.boot, scope: cursor.scope, seq: cursor.seq } : cursor;
    // Captured before the wait, like the cursor, so that changes and cursor belong to the same
    // moment.
    const captured = changes.map(captureChange);
    const observation = observe();
    const endTransaction = observation.start('transaction', changes.length);
    const endQueue = observation.start('queue', 1);

    return io.takeTurn(async () => {
      endQueue();
      // From here until the finally block, isProtected answers true for these entries, so they
      // outlast the commit's own pruning.
      const leases = held.map((selection) => shared.entryLeases.take(protectedEntryIdOf(ownerKey, selection)));
      const endPrepare = observation.start('prepare', changes.length);
      try {
        // Read anew each time: another page of the app may have committed meanwhile.
        const found = reader.manifestInForce(ownerKey);
        // An unreadable manifest fails an ordinary commit before anything is written; a copy goes
        // on without it.
        const previous = await (isCopy ? found.catch(orNothing) : found);
        const stamp = stampOf(ownerKey);
        const staged = await stageChanges({ io, largestText: limits.text, isCopy, previous, observation, ...stamp }, captured);
        endPrepare();
        // Removing a fact drops the old cursor, unless the caller passes a new one.
        const kept = captured.some(({ remove }) => remove) ? undefined : previous?.cursor;
        // With seq 7 stored and nothing removed, leaving the cursor out keeps 7, null clears it,
        // and a cursor with seq 9 replaces it.
        const nextCursor = reached === undefined ? kept : (reached ?? undefined);
        let manifest = previous;
        // An owner without a checkpoint gets one even if no changes are given. Later, a changed
        // cursor alone publishes the same entries again, and if nothing differs the previous
        // manifest is the answer.
        if (manifest === undefined || staged.facts.length > 0 || staged.removed)
          manifest = await write({ stamp, previous, staged, cursor: nextCursor, observation });
        else if (!sameCursor(nextCursor, manifest.cursor)) manifest = await publish(stamp, manifest.entries, nextCursor, observation);
        observation.published();
        endTransaction();
        // Runs before the leases are released, so a receipt can take its own holds without a gap.
        return answer(manifest);
      } catch (error) {
        endPrepare('error');
        endTransaction('error');
        throw error;
      } finally {
        for (const release of leases) release();
        retireUnusedOwners(shared);
      }
    });
  };

  return {
    commit: (ownerKey, changes, options = {}) => commitResult(ownerKey, changes, options, [], (manifest) => manifest),
    commitWithReceipt(ownerKey, changes, options = {}) {
      // Copied now, because the receipt is issued only later, within the turn, when the caller may
      // have altered the array.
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

/**
 * Serves only the measurement of the fact write; no facts give 0.
 */
const sumOfBytes = (references: readonly SnapshotReference[]) => references.reduce((sum, { bytes }) => sum + bytes, 0);
