// What is read of the open session may show that a prompt has arrived of which no event has told.
import type { Core } from '../runtime/core';
import { bubbleTarget } from '../sessions/model/projection/optimistic-user';
import { traceIn } from '../sessions/model/projection/trace-in';

export function watchArrivals({ domains, read, subscribe, active }: Core, onArrival: (sessionId: string) => void): void {
  let before: { readonly sessionId: string | null; readonly open: readonly string[] } = { sessionId: null, open: [] };

  const look = () => {
    const { activeSessionId: sessionId } = read();
    const session = sessionId === null ? undefined : domains.sessions.readProjection(sessionId);
    const open = (session?.optimistic ?? [])
      .filter((bubble) => traceIn(session, bubbleTarget(bubble) ?? '', bubble.localId) !== 'settled')
      .map(({ localId }) => localId);
    const hasArrival = sessionId === before.sessionId && before.open.some((id) => !open.includes(id));
    before = { sessionId, open };
    if (hasArrival && sessionId !== null && active()) onArrival(sessionId);
  };

  subscribe((state, last) => {
    const isOther = state.activeSessionId !== last.activeSessionId || state.activeSessionRows !== last.activeSessionRows;
    // The session itself changes right after the store.
    if (isOther) queueMicrotask(look);
  });
}
