// Writes down how far the events have been applied, once everything before that is on disk: the next start goes on right behind it.
import type { Clock } from '../../../../lib/clock';
import type { Checkpoints } from '../storage/checkpoints/checkpoints';
import type { SnapshotChange } from '../storage/model/snapshot-change';
import { controlSnapshotOwner, sameCursor, type CheckpointCursor } from '../storage/model/snapshot-format';
import type { RealtimeCursor } from './realtime-cursor';

interface KeepCursorDeps {
  readonly clock: Pick<Clock, 'monotonic'>;
  readonly cursor: RealtimeCursor;
  readonly owner: string;
  /** Whether events are applied to the state of this owner, and with this cursor. */
  readonly isPresent: () => boolean;
  readonly checkpoints: Pick<Checkpoints, 'settle' | 'enqueue' | 'hasLost' | 'lastCommit'>;
  /** Everything that events have changed up to there. */
  readonly facts: (upTo: CheckpointCursor) => readonly SnapshotChange[];
  readonly failed: (error: unknown) => void;
}

/** How often it is written while only text streams in. To hear a piece of text again after a start does no harm. */
const TEXT_MS = 10_000;

export function createCursorKeeper({ clock, cursor, owner, isPresent, checkpoints, facts, failed }: KeepCursorDeps) {
  let isKeeping = false;
  let isMore = false;
  let last = { at: -Infinity, commit: checkpoints.lastCommit() };

  const place = () => ({ boot: cursor.boot ?? '', scope: cursor.scope, seq: cursor.seq });
  const isCurrent = () => isPresent() && !cursor.consumer.status().degraded;
  const isWritten = () => {
    const commit = checkpoints.lastCommit();
    return commit?.ownerKey === controlSnapshotOwner(owner) && commit.cursor !== undefined && sameCursor(commit.cursor, place());
  };

  const keep = async () => {
    if (clock.monotonic() - last.at < TEXT_MS && checkpoints.lastCommit() === last.commit) return;
    if (cursor.boot === null || !isCurrent()) return;
    await checkpoints.settle(owner);
    const isDue = checkpoints.hasLost() || (cursor.seq > 0 && !isWritten());
    if (!isCurrent() || !isDue) return;
    try {
      await checkpoints.enqueue({
        owner,
        key: `consumed-cursor:${cursor.boot}`,
        order: cursor.seq,
        current: isCurrent,
        // As far as it has come by then.
        capture: () => ({ updates: checkpoints.hasLost() ? facts(place()) : [], cursor: place() }),
      });
    } finally {
      last = { at: clock.monotonic(), commit: checkpoints.lastCommit() };
    }
  };

  /** May be called as often as the cursor may have moved. */
  return async (): Promise<void> => {
    isMore = true;
    if (isKeeping) return;
    isKeeping = true;
    while (isMore) {
      isMore = false;
      await keep().catch(failed);
    }
    isKeeping = false;
  };
}
