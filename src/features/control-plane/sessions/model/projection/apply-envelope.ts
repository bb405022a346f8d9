// Folds one event of the engine into the projection of its session: every event, streamed text included, goes through here.
//
// The messages and the queue of a live projection come from the engine's view alone, so single events about them are ignored.
import { fieldsOf, numberOr, textOr } from '../../../../../../lib/json';
import { applySessionView } from './apply-view';
import { isViewInput } from './canonical-view';
import { interactionEvents } from './events/interaction-events';
import { messageEvents } from './events/message-events';
import { noticeEvents } from './events/notice-events';
import { queueEvents } from './events/queue-events';
import type { EventHandler } from './events/session-event';
import { subagentEvents } from './events/subagent-events';
import { toolEvents } from './events/tool-events';
import { turnEvents } from './events/turn-events';
import { isLive, type SessionProjection } from './session-projection';
import { newestTime } from './timeline';

/** What is read of an event that arrives. */
export interface EngineEvent {
  readonly type: string;
  readonly sessionId?: unknown;
  readonly data?: unknown;
  readonly ts?: unknown;
}

const HANDLERS: ReadonlyMap<string, EventHandler> = new Map(
  [messageEvents, toolEvents, subagentEvents, interactionEvents, turnEvents, queueEvents, noticeEvents].flatMap(
    Object.entries<EventHandler>,
  ),
);

/** What a live projection takes from the view alone. */
export const isViewsConcern = (type: string) => type.startsWith('message.') || type.startsWith('queue.') || type === 'session.status';

/** The very same projection when the event changes nothing. */
export function applyEnvelope(projection: SessionProjection, { type, sessionId, data, ts }: EngineEvent, now: number): SessionProjection {
  if (type === 'session.view' || type === 'session.view.delta')
    return isViewInput(data) ? applySessionView(projection, data, now) : projection;
  const handle = HANDLERS.get(type);
  if (handle === undefined || (isLive(projection) && isViewsConcern(type))) return projection;
  return handle(projection, {
    type,
    sessionId: textOr(sessionId, undefined),
    data: fieldsOf(data),
    ts: numberOr(ts, now),
    at: numberOr(ts, Math.max(projection.tailTurnOrigin ?? 0, newestTime(projection.timeline) ?? now)),
  });
}
