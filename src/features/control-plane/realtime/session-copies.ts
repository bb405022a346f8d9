// When the open session is written to disk. For a long one that takes time, so while an answer grows it waits: until the answer ends, the
// user looks elsewhere, or the app leaves the front. An app that starts with an older copy reads the session anew.
import { entryOf } from '../../../../lib/records';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { cachedSession } from '../sessions/model/saved-page';
import { sessionSelection } from '../storage/model/checkpoint-selections';
import type { SnapshotChange } from '../storage/model/snapshot-change';

/** The copy of a session for the next start. */
export function savedSession({ domains, read, cacheOwner }: Core, id: string): readonly SnapshotChange[] {
  const projection = domains.sessions.readProjection(id);
  if (projection === undefined) return [];
  const { sessionModelById, sessionThinkingById } = read();
  const settings = { model: entryOf(sessionModelById, id), thinkingLevel: entryOf(sessionThinkingById, id) };
  return [{ ...sessionSelection(id, cacheOwner()), data: cachedSession(projection, settings) }];
}

/** Answers whose copy belongs into a commit that is being made; null when it can wait. */
export function createSessionCopies(core: Core, ask: Ask<'checkpoints'>): () => string | null {
  const { cacheOwner, deps, domains, gates, onStart, read, subscribe } = core;
  const isGrowing = (id: string) => domains.sessions.readProjection(id)?.busy === true;

  const write = (id: string | null) => {
    const owner = cacheOwner();
    // What events change is kept only where the computer speaks the newer protocol.
    if (owner === null || id === null || (domains.mobileSync.isModern() && !isGrowing(id))) return;
    const capture = () => ({ updates: savedSession(core, id) });
    ask.checkpoints.enqueue({ owner, key: `session ${id}`, current: () => cacheOwner() === owner, capture }).catch(() => undefined);
  };

  subscribe(({ activeSessionId }, { activeSessionId: left }) => {
    if (activeSessionId !== left) write(left);
  });
  onStart('app-state', () =>
    deps.platform.appState.subscribe(() => {
      if (gates.isForeground()) return;
      write(read().activeSessionId);
      void ask.checkpoints.flush();
    }),
  );
  return () => {
    const { activeSessionId: id } = read();
    return id !== null && isGrowing(id) && gates.isForeground() ? null : id;
  };
}
