// Puts messages into a projection that an older engine feeds with single events and history pages.
import { removeEntry, setEntry } from '../../../../../../lib/growing-map';
import type { PartSnapshot, SessionProjection } from './session-projection';
import type { Message } from './session-records';
import { bubbleEntryId, placeFromEnd, type Timeline, type TimelineEntry } from './timeline';

export const partSnapshotKey = (messageId: string, partId: string) => `${messageId}/${partId}`;

function withoutSnapshots(snapshots: SessionProjection['partSnapshots'], messageId: string): ReadonlyMap<string, PartSnapshot> {
  const prefix = partSnapshotKey(messageId, '');
  const kept = [...snapshots].filter(([key]) => !key.startsWith(prefix));
  return kept.length === snapshots.size ? snapshots : new Map(kept);
}

/** With the message stored: a new one takes the place of the bubble that stood for it, or the place of its time. */
export function upsertMessage(projection: SessionProjection, message: Message): SessionProjection {
  const { messages, timeline, optimistic, partSnapshots } = projection;
  const stored = { ...projection, messages: setEntry(messages, message.id, message) };
  const entry: TimelineEntry = { type: 'message', id: message.id, ts: message.createdAt };
  if (!messages.has(message.id)) {
    const bubbles = optimistic.filter(({ boundMessageId }) => boundMessageId === message.id).map(({ localId }) => bubbleEntryId(localId));
    const at = bubbles.length === 0 ? -1 : timeline.findIndex(({ id }) => bubbles.includes(id));
    return { ...stored, timeline: at < 0 ? placeFromEnd(timeline, entry) : replaceAt(timeline, at, entry) };
  }
  const placed = timeline.findLast(({ type, id }) => type === 'message' && id === message.id);
  return {
    ...stored,
    partSnapshots: withoutSnapshots(partSnapshots, message.id),
    timeline:
      placed === undefined || placed.ts === entry.ts
        ? timeline
        : placeFromEnd(
            timeline.filter((other) => other !== placed),
            entry,
          ),
  };
}

export function replaceAt(timeline: Timeline, at: number, entry: TimelineEntry): Timeline {
  return timeline.map((other, index) => (index === at ? entry : other));
}

/** With those of the messages that go on under a new id. */
export function rememberFirstIds({ firstIds = new Map() }: SessionProjection, messages: readonly Message[]): ReadonlyMap<string, string> {
  return messages.reduce<ReadonlyMap<string, string>>(
    (ids, { id, previousMessageId: last }) =>
      last === undefined || last === '' || last === id || ids.has(id) ? ids : setEntry(ids, id, ids.get(last) ?? last),
    firstIds,
  );
}

/** A message that continues another one takes its place, its tool calls and its clock. */
export function continueAssistantMessage(projection: SessionProjection, message: Message): SessionProjection {
  const { previousMessageId: oldId, id, role, createdAt } = message;
  if (role !== 'assistant' || oldId === undefined || oldId === '' || oldId === id) return projection;
  const predecessor = projection.messages.get(oldId);
  if (predecessor?.role !== 'assistant' || predecessor.createdAt !== createdAt) return projection;
  const streaming = new Set(projection.streaming);
  if (streaming.delete(oldId)) streaming.add(id);
  const startedAt = projection.outputStartedAt.get(oldId);
  const outputStartedAt = removeEntry(projection.outputStartedAt, oldId);
  return {
    ...projection,
    firstIds: rememberFirstIds(projection, [message]),
    messages: setEntry(removeEntry(projection.messages, oldId), id, { ...predecessor, id }),
    streaming,
    outputStartedAt: startedAt === undefined ? outputStartedAt : setEntry(outputStartedAt, id, startedAt),
    partSnapshots: withoutSnapshots(projection.partSnapshots, oldId),
    tools: new Map([...projection.tools].map(([key, call]) => [key, call.messageId === oldId ? { ...call, messageId: id } : call])),
    timeline: projection.timeline
      .filter((entry) => entry.type !== 'message' || entry.id !== id)
      .map((entry) => (entry.type === 'message' && entry.id === oldId ? { ...entry, id } : entry)),
  };
}
