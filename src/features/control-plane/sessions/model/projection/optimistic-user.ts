// A prompt shows as a bubble the moment it is sent, long before the engine has confirmed anything.
//
//   sending ── bind ──▶ bound ──▶ retired by the engine's own message
//      ├── failed
//      └── unconfirmed: no answer said whether the engine took it
import { present } from '../../../../../../lib/json';
import type { UserRowPart } from '../rows/chat-row';
import { isLive, type SessionProjection } from './session-projection';
import type { Message } from './session-records';
import { messageText, truncateOneLine } from './session-text';
import { bubbleEntryId, placeFromEnd } from './timeline';

export interface OptimisticUser {
  /** The prompt's client request id. */
  readonly localId: string;
  readonly text: string;
  /** What it shows where it has files. */
  readonly parts?: readonly UserRowPart[];
  readonly ts: number;
  /** The id that the engine will give to the prompt's message. */
  readonly expectedMessageId?: string;
  /** The engine's message, once it is known. */
  readonly boundMessageId?: string;
  /** The run of the computer's program that took it, where another may speak by now. */
  readonly answeredBy?: string;
  readonly failed?: boolean;
  /** What the user is told of the failure. */
  readonly why?: string | undefined;
  readonly unconfirmed?: boolean;
  /** It has an entry of its own in the timeline. */
  readonly placed?: boolean;
}

/** The message that a bubble stands for. */
export const bubbleTarget = ({ boundMessageId, expectedMessageId }: OptimisticUser) => boundMessageId ?? expectedMessageId;

/** Whether the engine's own message is there. With an older computer the bubble stays even then: the message's row keeps its id. */
export const hasArrived = ({ messages }: SessionProjection, bubble: OptimisticUser) => messages.has(bubbleTarget(bubble) ?? '');

/** Neither given up nor in doubt. */
export const isOnItsWay = ({ failed, unconfirmed }: OptimisticUser) => failed !== true && unconfirmed !== true;

/** The computer holds it in its queue. */
export const isQueued = ({ queueItemIds }: SessionProjection, bubble: OptimisticUser) =>
  isOnItsWay(bubble) && queueItemIds.has(bubbleTarget(bubble) ?? '');

/** Stands for a waiting prompt whose words are not known. */
export const UNSAID = '排队等待中';
const QUEUED_LENGTH = 120;

/** What waits at an older computer, which tells only the ids: the words are those of the bubble, if the prompt was sent from here. */
export function queuedTexts({ queueItemIds, messages, optimistic }: SessionProjection) {
  const own = new Map(optimistic.map((bubble) => [bubbleTarget(bubble), truncateOneLine(bubble.text, QUEUED_LENGTH)]));
  return [...queueItemIds].filter((id) => !messages.has(id)).map((id) => ({ id, text: own.get(id) || UNSAID }));
}

/** Waiting bubbles of a busy or a live session show below the timeline, all others in it. */
const keepsOutOfTimeline = (projection: SessionProjection) => projection.busy || isLive(projection);

function place(projection: SessionProjection, { localId, ts }: OptimisticUser): SessionProjection {
  const timeline = placeFromEnd(projection.timeline, { type: 'message', id: bubbleEntryId(localId), ts });
  return { ...projection, timeline };
}

/** The same projection when no bubble `matches`. */
function changeBubbles(
  projection: SessionProjection,
  matches: (bubble: OptimisticUser) => boolean,
  change: Partial<OptimisticUser>,
): SessionProjection {
  if (!projection.optimistic.some(matches)) return projection;
  return { ...projection, optimistic: projection.optimistic.map((bubble) => (matches(bubble) ? { ...bubble, ...change } : bubble)) };
}

export function addOptimisticUser(projection: SessionProjection, bubble: OptimisticUser): SessionProjection {
  if (keepsOutOfTimeline(projection)) return { ...projection, optimistic: [...projection.optimistic, bubble] };
  return place({ ...projection, optimistic: [...projection.optimistic, { ...bubble, placed: true }] }, bubble);
}

/** `answeredBy` names the run of the computer's program that took the prompt, where another may speak by now. */
export function bindOptimisticUser(
  projection: SessionProjection,
  localId: string,
  messageId: string | undefined,
  answeredBy?: string,
): SessionProjection {
  const isUnbound = (bubble: OptimisticUser) => bubble.localId === localId && bubble.boundMessageId === undefined;
  const bubble = projection.optimistic.find(isUnbound);
  if (messageId === undefined || messageId === '' || bubble === undefined) return projection;
  const bound = { boundMessageId: messageId, ...present({ answeredBy }) };
  const isPlaced = projection.timeline.some(({ id }) => id === bubbleEntryId(localId));
  if (keepsOutOfTimeline(projection) || isPlaced) return changeBubbles(projection, isUnbound, bound);
  return place(changeBubbles(projection, isUnbound, { ...bound, placed: true }), bubble);
}

export function markOptimisticFailed(projection: SessionProjection, localId: string, why?: string): SessionProjection {
  return changeBubbles(projection, (bubble) => bubble.localId === localId, { failed: true, why });
}

export function markOptimisticUnconfirmed(projection: SessionProjection, localId: string): SessionProjection {
  return changeBubbles(projection, (bubble) => bubble.localId === localId, { failed: false, unconfirmed: true });
}

/** The same projection when there is no such bubble. */
export function dropOptimisticUser(projection: SessionProjection, localId: string): SessionProjection {
  const entry = bubbleEntryId(localId);
  const isBubble = (bubble: OptimisticUser) => bubble.localId === localId;
  const { optimistic, timeline } = projection;
  if (!optimistic.some(isBubble) && !timeline.some(({ id }) => id === entry)) return projection;
  return {
    ...projection,
    optimistic: optimistic.filter((bubble) => !isBubble(bubble)),
    timeline: timeline.filter(({ id }) => id !== entry),
  };
}

/** The engine's own message has come: the prompt has neither failed nor is it in doubt, even when that message is no longer loaded. */
export const arrivedAs = (boundMessageId: string) =>
  ({ boundMessageId, failed: false, unconfirmed: false }) satisfies Partial<OptimisticUser>;

/** Binds a bubble to the engine's user message: by the expected id, or by its text when it has none. */
export function reconcileOptimistic(projection: SessionProjection, message: Message): SessionProjection {
  const unbound = projection.optimistic.filter(({ boundMessageId }) => boundMessageId === undefined);
  const text = messageText(message).trim();
  const found =
    unbound.find(({ expectedMessageId }) => expectedMessageId === message.id) ??
    unbound.find((bubble) => text !== '' && bubble.expectedMessageId === undefined && bubble.text.trim() === text);
  return changeBubbles(projection, (bubble) => bubble === found, arrivedAs(message.id));
}
