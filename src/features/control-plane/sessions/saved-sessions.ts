// Copies of sessions, which stand there at the next start before the computer has said anything.
import { entryOf } from '../../../../lib/records';
import { workTargetFromSnapshotOwner } from '../core/session-target';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { sessionSelection } from '../storage/model/checkpoint-selections';
import { cachedSession } from './model/saved-page';

export function createSavedSessions({ domains, read, cacheOwner, log, active }: Core, ask: Ask<'checkpoints'>) {
  return {
    /** Null when there is none, or the computer has deleted the session since. */
    async load(id: string): Promise<unknown> {
      const owner = cacheOwner();
      if (owner === null || workTargetFromSnapshotOwner(owner, id) === null) return null;
      const { load, save } = ask.checkpoints;
      const own = await load(owner, sessionSelection(id, owner));
      if (own !== undefined) return own;
      // Where older versions kept it.
      const older = await load(owner, sessionSelection(id));
      if (older !== undefined) await save(owner, sessionSelection(id, owner), older);
      return older ?? null;
    },

    /** Never fails: what is shown stays shown. `label` says in the log what was not kept. */
    async save(id: string, label: string): Promise<void> {
      const [owner, projection] = [cacheOwner(), domains.sessions.readProjection(id)];
      if (owner === null || projection === undefined) return;
      const { sessionModelById, sessionThinkingById } = read();
      const settings = { model: entryOf(sessionModelById, id), thinkingLevel: entryOf(sessionThinkingById, id) };
      try {
        await ask.checkpoints.save(owner, sessionSelection(id, owner), cachedSession(projection, settings));
      } catch {
        if (active()) log('probe', `${label}私有缓存持久化失败（本轮未落盘）`, false);
      }
    },
  };
}
export type SavedSessions = ReturnType<typeof createSavedSessions>;
