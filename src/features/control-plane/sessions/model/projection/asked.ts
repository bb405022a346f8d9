import { fieldsOf } from '../../../../../../lib/json';
import { applyEnvelope } from './apply-envelope';
import type { SessionProjection } from './session-projection';

/** What the computer says that its sessions ask of the user. */
interface Asked {
  readonly permissions: readonly unknown[];
  readonly questions: readonly unknown[];
}

// Older computers write the ids in another way.
const idsOf = (value: unknown) => {
  const data = fieldsOf(value);
  const { sessionId = data['sessionID'], requestId = data['id'] } = data;
  return { data, sessionId, requestId };
};

export const isAskedIn = (sessionId: string) => (value: unknown) => idsOf(value).sessionId === sessionId;

/** The session waits for exactly what it asks now. */
export function withAsked(
  projection: SessionProjection,
  sessionId: string,
  { permissions, questions }: Asked,
  now: number,
): SessionProjection {
  const read = (type: string) => (value: unknown) => {
    const { data, sessionId: own, requestId } = idsOf(value);
    return own === sessionId ? { type, data: { ...data, requestId } } : [];
  };
  const requests = [...permissions.flatMap(read('permission.requested')), ...questions.flatMap(read('question.requested'))];
  const none = projection.pendingInteractions.size === 0 ? projection : { ...projection, pendingInteractions: new Map() };
  return requests.reduce((known, request) => applyEnvelope(known, { ...request, sessionId, ts: now }, now), none);
}

/**
 * For a session that events have taken further than what was read: it waits no more for what had been decided by then. `shown`: the
 * requests that the phone shows, as they stand after those events.
 */
export function withoutDecided(projection: SessionProjection, { permissions, questions }: Asked, shown: ReadonlySet<string>) {
  const { pendingInteractions: pending } = projection;
  const asked = new Set([...permissions, ...questions].map((value) => idsOf(value).requestId));
  const open = [...pending].filter(([id]) => asked.has(id) || shown.has(id));
  return open.length === pending.size ? projection : { ...projection, pendingInteractions: new Map(open) };
}
