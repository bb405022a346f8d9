// The queue of an older engine: prompts that wait for the running turn, and what becomes of them.
import { isName, numberOr, textOr } from '../../../../../../../lib/json';
import { withoutMembers } from '../../../../../../../lib/set-members';
import { nextMarkerId, pushMarker } from '../push-marker';
import { applyQueueSnapshot, withoutQueuedMark } from '../queue-snapshot';
import { readList } from '../read-records';
import type { SessionProjection } from '../session-projection';
import { upsertMessage } from '../upsert-message';
import type { EventHandlers } from './session-event';

/** A message that leaves the queue shows where the conversation is now, not where it was when it was written. */
function promote(projection: SessionProjection, id: string): SessionProjection {
  const message = projection.messages.get(id);
  if (message?.queued !== true) return projection;
  const stored = upsertMessage(projection, { ...message, queued: false });
  const { timeline } = stored;
  const own = timeline.find((entry) => entry.type === 'message' && entry.id === id);
  return own === undefined || own === timeline.at(-1)
    ? stored
    : { ...stored, timeline: [...timeline.filter((entry) => entry !== own), own] };
}

export const queueEvents: EventHandlers = {
  'queue.updated': (before, { data }) => {
    const queue = { steering: numberOr(data['steering'], 0), followUp: numberOr(data['followUp'], 0) };
    const { dispatchedMessageId: dispatched } = data;
    let projection: SessionProjection = { ...before, queue };
    if (isName(dispatched))
      projection = { ...promote(projection, dispatched), queueItemIds: withoutMembers(projection.queueItemIds, [dispatched]) };
    const queued = [...projection.messages.values()].filter((message) => message.queued === true).sort((a, b) => a.createdAt - b.createdAt);
    const surplus = queued.slice(0, Math.max(0, queued.length - queue.steering - queue.followUp));
    return surplus.reduce((state, { id }) => promote(state, id), projection);
  },

  'queue.snapshot': (projection, { data }) => applyQueueSnapshot(projection, data),

  'queue.lost': (projection, { data, at }) => {
    const ids = readList(data['messageIds'], (id) => textOr(id, undefined));
    if (ids.length === 0) return projection;
    const messages = new Map(projection.messages);
    for (const id of ids) {
      const message = messages.get(id);
      if (message?.queued === true) messages.set(id, withoutQueuedMark(message));
    }
    return pushMarker(
      { ...projection, messages, queueItemIds: withoutMembers(projection.queueItemIds, ids) },
      {
        id: nextMarkerId(projection, 'err'),
        ts: at,
        kind: 'error',
        cls: 'generic',
        text: `${ids.length} 条排队消息未送达（进程中断），请重发`,
      },
    );
  },
};
