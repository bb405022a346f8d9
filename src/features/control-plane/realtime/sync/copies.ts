// The phone's copies of what the computer has said of itself: restored once for each computer, and kept for the next start.
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { Core, Reading } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { listToKeep, rowsToKeep } from '../../sessions/model/saved-list';
import { CHECKPOINT_SELECTIONS } from '../../storage/model/checkpoint-selections';
import type { SnapshotChange, SnapshotCommitOptions } from '../../storage/model/snapshot-change';
import type { CheckpointCursor } from '../../storage/model/snapshot-format';
import { liveFacts } from '../live-facts';
import type { CachedList } from '../model/sync-cache/apply-list-reply';
import type { GlobalAuxRecord } from '../model/sync-cache/materialize-aux-reply';
import { loadSavedSync, type SavedSync } from './restore-sync';

/** Of one computer. */
export interface Copies {
  readonly saved: Promise<SavedSync>;
  isRestored: boolean;
  list?: CachedList | undefined;
  globalAux?: GlobalAuxRecord | undefined;
  auxVersion: string;
}

export function createCopies(core: Core, ask: Ask<'checkpoints'>) {
  const { cacheOwner, clock, domains } = core;
  const { timing } = core.deps;
  const { checkpoints } = ask;
  let held: Copies | undefined;

  domains.mobileSync.bindOwnerRuntime({
    resetOwnerFacts() {
      held = undefined;
    },
    resetCheckpointFacts() {
      checkpoints.resetFacts(null);
    },
  });

  const present = (): Copies => (held ??= { saved: loadSavedSync(checkpoints, cacheOwner() ?? ''), isRestored: false, auxVersion: '' });

  /** What events have made known in this run of the computer's program, and was kept. */
  const takeFacts = ({ dirty, receipts }: SavedSync, boot: string) => {
    for (const [id, fact] of dirty) {
      if (fact.boot !== boot) continue;
      checkpoints.noteDirty(id, fact);
      domains.sessions.noteAppliedSequence(id, fact.seq);
    }
    for (const [id, fact] of receipts)
      if (fact.boot === boot && (checkpoints.receiptFact(id)?.seq ?? -1) < fact.seq) checkpoints.noteReceipts(id, fact);
  };

  return {
    /** What was kept of the last run, and how far the events had been applied. */
    saved: () => present().saved,

    async restore(job: Reading, boot: string): Promise<Copies> {
      const own = present();
      const saved = job.take(await own.saved);
      if (checkpoints.appliedBoot() !== boot) {
        if (checkpoints.appliedBoot() !== null) domains.sessions.resetSequenceMetadata();
        checkpoints.resetFacts(boot);
      }
      if (own.isRestored) return own;
      own.isRestored = true;
      takeFacts(saved, boot);
      const { list, globalAux, auxVersion } = saved;
      return Object.assign(own, { list, globalAux, auxVersion });
    },

    /**
     * Writes the copies, everything that events change, and `more`, as of one event. Without room on the disk the phone is in step all
     * the same; only the next start has more to read.
     */
    async keep(
      { list, globalAux }: Copies,
      { contentHead }: MobileBootstrap,
      upTo: CheckpointCursor,
      more: readonly SnapshotChange[] = [],
      options?: SnapshotCommitOptions,
    ): Promise<void> {
      const changes: readonly SnapshotChange[] = [
        ...more,
        ...liveFacts(core, ask, upTo),
        { ...CHECKPOINT_SELECTIONS.syncList, data: list && listToKeep(list, rowsToKeep(core.read())) },
        { ...CHECKPOINT_SELECTIONS.syncAux, data: { version: contentHead.aux } },
        ...(contentHead.globalAux === undefined ? [] : [{ ...CHECKPOINT_SELECTIONS.syncGlobalAux, data: globalAux }]),
      ];
      timing.syncFactsCommitStartedAt = clock.wall();
      try {
        await checkpoints.commit(cacheOwner() ?? '', changes, options);
        timing.syncFactsCommittedAt = clock.wall();
      } catch {
        // `checkpoints` has logged it.
      }
    },
  };
}
