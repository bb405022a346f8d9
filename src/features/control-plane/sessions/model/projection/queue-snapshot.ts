// What an older engine says of its queue and its todo list when it is asked.
import { fieldsOf, isName, isText, type JsonRecord, numberOr } from '../../../../../../lib/json';
import { readList } from './read-records';
import { isLive, type SessionProjection } from './session-projection';
import type { Message, TodoItem } from './session-records';

export function withoutQueuedMark(message: Message): Message {
  const { queued: _, ...unmarked } = message;
  return unmarked;
}

/** The counts `steering` and `followUp`, and `items` with the `messageId` and the `queue` of each. */
export function applyQueueSnapshot(projection: SessionProjection, snapshot: object): SessionProjection {
  if (isLive(projection)) return projection;
  const { steering, followUp, items } = snapshot as JsonRecord;
  const queueModes = new Map(
    readList(items, (item) => {
      const { messageId, queue } = fieldsOf(item);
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
    queue: { steering: numberOr(steering, 0), followUp: numberOr(followUp, 0) },
    queueItemIds: new Set(queueModes.keys()),
    queueModes,
  };
}

/** A list that is known already is newer than the one that was asked for. */
export function applyTodosSnapshot(projection: SessionProjection, todos: readonly TodoItem[]): SessionProjection {
  return projection.todos === null ? { ...projection, todos } : projection;
}
