// Writes down how far the events have been applied, once everything before that is on disk: the next start goes on right behind it.
import { sameReadCutContext } from '../storage/model/read-cut';
import { controlSnapshotOwner, sameCursor } from '../storage/model/snapshot-format';
import type { SnapshotCursor } from '../storage/model/snapshot-format';
import type { CheckpointRuntime } from '../storage/checkpoints/checkpoint-runtime';
import type { RealtimeCursor } from './realtime-cursor';

interface KeepCursorDeps {
  readonly cursor: RealtimeCursor;
  readonly checkpoints: Pick<CheckpointRuntime, 'context' | 'settle' | 'enqueue' | 'cursorReceipt' | 'validReceipt'>;
  readonly failed: (error: unknown) => void;
}

export function createCursorKeeper({ cursor, checkpoints, failed }: KeepCursorDeps) {
  let isKeeping = false;
  let isMore = false;

  const isWritten = (owner: string, place: SnapshotCursor) => {
    const receipt = checkpoints.cursorReceipt();
    if (receipt === null || receipt.owner !== owner || !sameCursor(receipt.cursor, place)) return false;
    return checkpoints.validReceipt(receipt.checkpoint, controlSnapshotOwner(owner), [], receipt.cursor);
  };

  const keep = async () => {
    const context = checkpoints.context();
    const isCurrent = () => {
      const now = checkpoints.context();
      return context !== null && now !== null && sameReadCutContext(context, now) && !cursor.consumer.status().degraded;
    };
    const place = () => ({ boot: cursor.boot ?? '', scope: cursor.scope, seq: cursor.seq });
    if (context === null || cursor.boot === null || cursor.seq === 0 || !isCurrent()) return;
    const { owner } = context;
    await checkpoints.settle(owner);
    if (!isCurrent() || isWritten(owner, place())) return;
    await checkpoints.enqueue({
      owner,
      key: `consumed-cursor:${cursor.boot}`,
      order: cursor.seq,
      current: isCurrent,
      // As far as it has come by then.
      capture: () => ({ updates: [], cursor: place() }),
    });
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
