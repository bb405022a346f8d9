// A prompt that waited at an older computer is lost when its program ends. Nothing tells of that: the prompt is just missing.
import { dropOptimisticUser, markOptimisticFailed, type OptimisticUser } from './optimistic-user';
import { isLive, type SessionProjection } from './session-projection';
import { oldestTime } from './timeline';
import { traceIn } from './trace-in';

const isTaken = ({ boundMessageId }: OptimisticUser) => boundMessageId !== undefined;

/** Whether to look for lost prompts. Then the queue has to be read before the messages: what leaves it meanwhile is among them. */
export const mayHaveLost = (before: SessionProjection | undefined) =>
  before !== undefined && !isLive(before) && before.optimistic.some(isTaken);

/**
 * The session was read with its newest messages and its queue; `before` is what the phone knew when that began. A prompt that is in
 * neither has failed, unless it had arrived before or may lie further back than what was read: then its bubble goes.
 */
export function failLost(session: SessionProjection, before: SessionProjection | undefined): SessionProjection {
  if (isLive(session) || before === undefined) return session;
  // Between what was known and what was read there may be more. The two clocks may differ, so times say nothing of that.
  const isJoined = [...session.messages.keys()].some((id) => before.messages.has(id));
  // What was sent before an earlier end of the app may be older than all that was known.
  const since = session.historyCursor === null ? -Infinity : isJoined ? oldestTime(session.timeline) : Infinity;
  const isMissing = ({ localId, boundMessageId: id, failed }: OptimisticUser) =>
    id !== undefined &&
    failed !== true &&
    traceIn(session, id, localId) === 'absent' &&
    before.optimistic.some((bubble) => bubble.localId === localId && bubble.boundMessageId === id);
  return session.optimistic.filter(isMissing).reduce((known, { localId, boundMessageId: id = '', ts }) => {
    const isLost = ts >= since && traceIn(before, id, localId) !== 'settled';
    return (isLost ? markOptimisticFailed : dropOptimisticUser)(known, localId);
  }, session);
}
