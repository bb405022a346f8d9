// What the phone has kept of sessions that the computer has deleted, whoever tells of it: the line, a list, an answer, or the user.
import type { Guard } from '../core/state-domain';
import { sessionOfWindow } from '../realtime/model/sync-cache/cache-window-key';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { copiesOfSession, WINDOWS } from '../storage/model/checkpoint-selections';
import type { SnapshotSelection } from '../storage/model/snapshot-format';
import { forgetSession } from './model/deleted-session';

const removal = ({ domain, key }: SnapshotSelection) => ({ domain, key, remove: true }) as const;

export function createDeletions({ cacheOwner, deps, domains, submit }: Core, ask: Ask<'outbox' | 'checkpoints', 'workHistory'>) {
  const removeCopies = async (owner: string, ids: readonly string[]) => {
    const { entries } = await ask.checkpoints.commit(owner, ids.flatMap((id) => copiesOfSession(id, owner)).map(removal));
    const windows = Object.values(entries).filter(({ domain, key }) => domain === WINDOWS && ids.includes(sessionOfWindow(key)));
    if (windows.length > 0) await ask.checkpoints.commit(owner, windows.map(removal));
  };

  const deletions = {
    /** Nothing of them stays on the disk, and no prompt waits for them. What is on screen goes with `forgetSession`. */
    async clear(ids: readonly string[]): Promise<void> {
      if (ids.length === 0) return;
      const owner = cacheOwner();
      ask.later.workHistory.forgetWork(ids);
      ask.checkpoints.forgetReceipts(ids);
      for (const id of ids) await ask.outbox.releaseSession(id);
      await Promise.all(ids.map(deps.storage.deleteSessionPageCache));
      if (owner !== null) await removeCopies(owner, ids);
    },

    /** The same, and they go from the screen, whether or not the disk takes note of it. */
    async forget(ids: readonly string[], guard?: Guard): Promise<void> {
      await deletions.clear(ids).catch(() => undefined);
      for (const id of ids) await submit(forgetSession(domains, id, guard));
    },
  };
  return deletions;
}
