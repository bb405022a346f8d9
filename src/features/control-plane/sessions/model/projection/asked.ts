import { fieldsOf } from '../../../../../../lib/json';
import { applyEvent } from './apply-event';
import type { SessionProjection } from './session-projection';

/** What the computer says that its sessions ask of the user. */
interface Asked {
  readonly permissions: readonly unknown[];
  readonly questions: readonly unknown[];
}

/** The session waits for exactly what it asks now. */
export function withAsked(
  projection: SessionProjection,
  sessionId: string,
  { permissions, questions }: Asked,
  now: number,
): SessionProjection {
  // Older computers write the ids in another way.
  const read = (type: string) => (value: unknown) => {
    const data = fieldsOf(value);
    const { sessionId: own = data['sessionID'], requestId = data['id'] } = data;
    return own === sessionId ? { type, data: { ...data, requestId } } : [];
  };
  const requests = [...permissions.flatMap(read('permission.requested')), ...questions.flatMap(read('question.requested'))];
  const none = projection.pendingInteractions.size === 0 ? projection : { ...projection, pendingInteractions: new Map() };
  return requests.reduce((known, request) => applyEvent(known, { ...request, sessionId, ts: now }, now), none);
}
