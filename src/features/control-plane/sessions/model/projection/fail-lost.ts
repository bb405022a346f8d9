// A prompt that waited at an older computer is lost with its program, and nothing tells of it: it is missing.
import { markOptimisticFailed, type OptimisticUser } from './optimistic-user';
import { isLive, type SessionProjection } from './session-projection';
import { traceIn } from './trace-in';

const isTaken = ({ boundMessageId }: OptimisticUser) => boundMessageId !== undefined;

/** Then the queue has to be read before the messages: what leaves it meanwhile is among them. */
export const mayHaveLost = (before: SessionProjection | undefined) =>
  before !== undefined && !isLive(before) && before.optimistic.some(isTaken);

/** The session was read with its newest messages and its queue; `before` is what the phone knew when that began. */
export function failLost(session: SessionProjection, before: SessionProjection | undefined): SessionProjection {
  if (isLive(session) || before === undefined) return session;
  // Between what was known and what was read there may be more. The two clocks may differ, so times say nothing of that.
  const isJoined = session.historyCursor === null || [...session.messages.keys()].some((id) => before.messages.has(id));
  if (!isJoined) return session;
  const isLost = ({ localId, boundMessageId: id }: OptimisticUser) =>
    id !== undefined &&
    traceIn(session, id, localId) === 'absent' &&
    traceIn(before, id, localId) !== 'settled' &&
    before.optimistic.some((bubble) => bubble.localId === localId && bubble.boundMessageId === id);
  return session.optimistic.filter(isLost).reduce((known, { localId }) => markOptimisticFailed(known, localId), session);
}
