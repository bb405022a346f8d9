// A prompt that waited at an older computer is lost with its program, and nothing tells of it: it is missing.
import { markOptimisticFailed, type OptimisticUser } from './optimistic-user';
import { isLive, type SessionProjection } from './session-projection';
import { traceIn } from './trace-in';

/** The session was read with its newest messages and its queue; `before` is what the phone knew when that began. */
export function failLost(session: SessionProjection, before: SessionProjection | undefined): SessionProjection {
  if (isLive(session) || before === undefined) return session;
  const times = Array.from(session.messages.values(), ({ createdAt }) => createdAt);
  // Further back there may be more.
  const oldest = session.historyCursor === null ? -Infinity : Math.min(...times);
  const isLost = ({ localId, boundMessageId: id, ts }: OptimisticUser) =>
    id !== undefined &&
    ts >= oldest &&
    traceIn(session, id, localId) === 'absent' &&
    traceIn(before, id, localId) !== 'settled' &&
    before.optimistic.some((bubble) => bubble.localId === localId && bubble.boundMessageId === id);
  return session.optimistic.filter(isLost).reduce((known, { localId }) => markOptimisticFailed(known, localId), session);
}
