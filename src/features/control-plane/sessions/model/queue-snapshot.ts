// What an older engine says of its queue and its todo list when it is asked.
import { isRecord } from '../../../../../lib/json';
import { isName, isText, readList } from './read-records';
import { isLive, type SessionProjection } from './session-projection';
import type { Message, TodoItem } from './session-records';

export interface QueueSnapshot {
  readonly steering: number;
  readonly followUp: number;
  /** Each with `messageId` and `queue`. */
  readonly items: unknown;
}

export function withoutQueuedMark(message: Message): Message {
  const { queued: _, ...unmarked } = message;
  return unmarked;
}

export function applyQueueSnapshot(projection: SessionProjection, { steering, followUp, items }: QueueSnapshot): SessionProjection {
  if (isLive(projection)) return projection;
  const queueModes = new Map(
    readList(items, (item) => {
      const { messageId, queue } = isRecord(item) ? item : {};
      return isName(messageId) ? ([messageId, isText(queue) ? queue : ''] as const) : undefined;
    }),
  );
  const marked = (message: Message): Message => {
    const isQueued = queueModes.has(message.id);
    if (message.role !== 'user' || isQueued === (message.queued === true)) return message;
    return isQueued ? { ...message, queued: true } : withoutQueuedMark(message);
  };
  const messages = new Map([...projection.messages].map(([id, message]) => [id, marked(message)]));
  const isSame = [...messages].every(([id, message]) => projection.messages.get(id) === message);
  return {
    ...projection,
    messages: isSame ? projection.messages : messages,
    queue: { steering, followUp },
    queueItemIds: new Set(queueModes.keys()),
    queueModes,
  };
}

/** A list that is known already is newer than the one that was asked for. */
export function applyTodosSnapshot(projection: SessionProjection, todos: readonly TodoItem[]): SessionProjection {
  return projection.todos === null ? { ...projection, todos } : projection;
}
