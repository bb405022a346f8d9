// What the phone has of sessions that the computer has deleted, whoever tells of it: the line, a list, an answer, or the user.
//
// A list may come from a program that has just begun and does not know all sessions yet. So a session that is missing there loses only its
// copies, which can be read again. Prompts that wait are given up only when their session is surely gone.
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
    /** Nothing of them stays on the disk. What is on screen goes with `forgetSession`. */
    async forgetCopies(ids: readonly string[]): Promise<void> {
      if (ids.length === 0) return;
      const owner = cacheOwner();
      ask.later.workHistory.forgetWork(ids);
      ask.checkpoints.forgetReceipts(ids);
      await Promise.all(ids.map(deps.storage.deleteSessionPageCache));
      if (owner !== null) await removeCopies(owner, ids);
    },

    /** For a session that is surely gone: nothing of it stays, not even prompts. It leaves the screen even if the disk fails. */
    async forget(id: string, guard?: Guard): Promise<void> {
      await Promise.allSettled([ask.outbox.releaseSession(id), deletions.forgetCopies([id])]);
      await submit(forgetSession(domains, id, guard));
    },
  };
  return deletions;
}
