// Writes down how far the events have been applied, once everything before that is on disk: the next start goes on right behind it.
import type { Clock } from '../../../../lib/clock';
import { sameReadCutContext } from '../storage/model/read-cut';
import { controlSnapshotOwner, sameCursor } from '../storage/model/snapshot-format';
import type { SnapshotCursor } from '../storage/model/snapshot-format';
import type { CheckpointRuntime } from '../storage/checkpoints/checkpoint-runtime';
import type { RealtimeCursor } from './realtime-cursor';

interface KeepCursorDeps {
  readonly clock: Pick<Clock, 'monotonic'>;
  readonly cursor: RealtimeCursor;
  readonly checkpoints: Pick<CheckpointRuntime, 'context' | 'settle' | 'enqueue' | 'publication' | 'cursorReceipt' | 'validReceipt'>;
  readonly failed: (error: unknown) => void;
}

/** While only text streams in, nothing else is written. Heard again after a start, it does no harm. */
const TEXT_MS = 10_000;

export function createCursorKeeper({ clock, cursor, checkpoints, failed }: KeepCursorDeps) {
  let isKeeping = false;
  let isMore = false;
  let last = { at: -Infinity, publication: checkpoints.publication() };

  const isWritten = (owner: string, place: SnapshotCursor) => {
    const receipt = checkpoints.cursorReceipt();
    if (receipt === null || receipt.owner !== owner || !sameCursor(receipt.cursor, place)) return false;
    return checkpoints.validReceipt(receipt.checkpoint, controlSnapshotOwner(owner), [], receipt.cursor);
  };

  const keep = async () => {
    if (clock.monotonic() - last.at < TEXT_MS && checkpoints.publication() === last.publication) return;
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
    last = { at: clock.monotonic(), publication: checkpoints.publication() };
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
