// Messages of an older engine, which reports each of them when it starts and when it ends.
import { removeEntry } from '../../../../../../../lib/growing-map';
import { isName } from '../../../../../../../lib/json';
import { withMember, withoutMembers } from '../../../../../../../lib/set-members';
import { applyMessageDelta, isTextPart } from '../message-delta';
import { dropOptimisticUser, reconcileOptimistic } from '../optimistic-user';
import { outputSpeed } from '../output-speed';
import { readMessage } from '../read-records';
import type { SessionProjection } from '../session-projection';
import type { Message } from '../session-records';
import { continueAssistantMessage, partSnapshotKey, upsertMessage } from '../upsert-message';
import type { EventHandlers } from './session-event';

function startAssistant(projection: SessionProjection, message: Message, isNew: boolean, ts: number): SessionProjection {
  const partSnapshots = new Map(projection.partSnapshots);
  if (isNew)
    for (const part of message.parts)
      if (isTextPart(part) && part.text) partSnapshots.set(partSnapshotKey(message.id, part.id), { text: part.text, replayed: 0 });
  return {
    ...projection,
    partSnapshots,
    streaming: withMember(projection.streaming, message.id),
    turnStartedAt: projection.turnStartedAt ?? ts,
  };
}

export const messageEvents: EventHandlers = {
  'message.start': (projection, { data, ts }) => {
    const message = readMessage(data);
    if (message === undefined) return projection;
    const stored = upsertMessage(projection, message);
    if (message.role === 'assistant') return startAssistant(stored, message, !projection.messages.has(message.id), ts);
    if (message.role !== 'user') return stored;
    const bound = reconcileOptimistic(stored, message);
    const { queueItemIds } = bound;
    return {
      ...bound,
      queueItemIds: message.queued === true ? withMember(queueItemIds, message.id) : withoutMembers(queueItemIds, [message.id]),
    };
  },

  'message.delta': (projection, { data, ts }) => applyMessageDelta(projection, data, ts),

  'message.end': (projection, { data, ts }) => {
    const message = readMessage(data);
    if (message === undefined) return projection;
    const stored = upsertMessage(continueAssistantMessage(projection, message), message);
    const { id, usage, createdAt, role } = message;
    const isOfTurn = !projection.tailTurnOrigin || createdAt >= projection.tailTurnOrigin;
    const speed = role === 'assistant' ? outputSpeed(message, stored.outputStartedAt.get(id), ts) : null;
    return {
      ...stored,
      streaming: withoutMembers(stored.streaming, [id]),
      lastUsage: usage !== undefined && isOfTurn ? usage : stored.lastUsage,
      outputStartedAt: removeEntry(stored.outputStartedAt, id),
      speedSample: speed ?? stored.speedSample,
    };
  },

  'message.removed': (projection, { data: { messageId: id } }) => {
    if (!isName(id) || !projection.messages.has(id)) return projection;
    const bubble = projection.optimistic.find(({ boundMessageId }) => boundMessageId === id);
    // It would show in place of its message.
    const left = bubble === undefined ? projection : dropOptimisticUser(projection, bubble.localId);
    return {
      ...left,
      messages: removeEntry(projection.messages, id),
      streaming: withoutMembers(projection.streaming, [id]),
      outputStartedAt: removeEntry(projection.outputStartedAt, id),
      timeline: left.timeline.filter((entry) => entry.type !== 'message' || entry.id !== id),
    };
  },
};
