// Folds the engine's view of a session into its projection. Messages, their order, the streaming marks and the queue then come
// from the view alone; tools, subagents, markers and open questions stay as events and pages left them.
import { removeEntry, setEntry } from '../../../../../../lib/growing-map';
import type { ViewQueueEntry } from '../../../../../../shared/agent-contract/mobile-sync/view';
import { type CanonicalView, emptyView, orderedView, reduceView, type ViewInput, type ViewItem, viewItemsOf } from './canonical-view';
import { isHiddenConfigurationMarker } from './marker';
import { bubbleTarget, type OptimisticUser } from './optimistic-user';
import { outputSpeed } from './output-speed';
import { reconcileManualConfigurationMarkers } from './push-marker';
import { clearRetryState, engineTurnOrigin, resolveTurnStart, type SessionProjection } from './session-projection';
import type { Message } from './session-records';
import { mergeMarkers, type TimelineEntry } from './timeline';
import { rememberFirstIds } from './upsert-message';

/** The engine queues its own retries as if they were prompts. */
const NATIVE_RETRY_COMMAND = '/retry';

const timelineEntry = ({ id, createdAt }: Message): TimelineEntry => ({ type: 'message', id, ts: createdAt });

const queuedMessage = ({ messageId, text, timestamp, queue }: ViewQueueEntry, sessionId: string): Message => ({
  id: messageId,
  sessionId,
  role: 'user',
  createdAt: timestamp,
  parts: [{ id: 'p_0', kind: 'text', text }],
  queued: true,
  steering: queue === 'steer',
});

/** What really waits: the queue may still name a prompt that has entered the conversation. */
function queueOf({ queue, items }: CanonicalView): readonly ViewQueueEntry[] {
  const waiting = queue.filter(({ messageId, text }) => {
    const message = items.get(messageId)?.message;
    return text.trim() !== NATIVE_RETRY_COMMAND && (message === undefined || message.queued === true);
  });
  return [...new Map(waiting.map((entry) => [entry.messageId, entry])).values()];
}

/** A bubble goes when its message is there or was taken out of the queue. One that was lost, or is not known any more, stays as failed. */
function remainingBubbles(projection: SessionProjection, view: CanonicalView, queuedIds: ReadonlySet<string>): readonly OptimisticUser[] {
  const { boot = view.boot } = projection.canonicalView ?? {};
  return projection.optimistic.flatMap((bubble) => {
    const target = bubbleTarget(bubble);
    if (target === undefined) return bubble;
    const state = view.receipts.get(target)?.state;
    if (state === 'admitted' || state === 'removed' || view.items.has(target)) return [];
    if (queuedIds.has(target)) return { ...bubble, boundMessageId: target };
    const answeredBy = bubble.answeredBy ?? boot;
    const isForgotten = state === undefined && bubble.boundMessageId !== undefined && answeredBy !== '' && answeredBy !== view.boot;
    return state === 'lost' || isForgotten ? { ...bubble, failed: true, unconfirmed: false } : bubble;
  });
}

/** A confirmed message keeps the row of the bubble that stood for it, so that nothing flickers. */
function rowIds({ optimistic, canonicalRowIds = new Map() }: SessionProjection, view: CanonicalView): ReadonlyMap<string, string> {
  return optimistic.reduce((ids, bubble) => {
    const target = bubbleTarget(bubble);
    if (target === undefined) return ids;
    const id = view.receipts.get(target)?.messageId ?? (view.items.has(target) ? target : undefined);
    return id === undefined || ids.has(id) ? ids : setEntry(ids, id, `h_sending_${bubble.localId}`);
  }, canonicalRowIds);
}

/** The usage of the newest finished answer of the running turn. */
function turnUsage(items: readonly ViewItem[], origin: number): SessionProjection['lastUsage'] {
  const newest = items.findLast(
    ({ streaming, message }) => message.role === 'assistant' && message.createdAt >= origin && !streaming && message.usage !== undefined,
  );
  return newest?.message.usage ?? null;
}

/** The turn's fields. A new turn starts without the activity and the usage of the last one. */
function turnOf(projection: SessionProjection, view: CanonicalView, items: readonly ViewItem[], now: number) {
  const { busy } = view;
  const known = projection.busy ? projection.tailTurnOrigin : null;
  const origin = busy ? (engineTurnOrigin(view.turnStartedAt) ?? known ?? null) : null;
  const isSame = busy && projection.busy && (origin === null || !known || known === origin);
  return {
    busy,
    tailTurnOrigin: origin,
    turnStartedAt: resolveTurnStart(busy, view.turnStartedAt, projection.busy ? projection.turnStartedAt : null, now),
    activityIntent: isSame ? projection.activityIntent : null,
    lastUsage: origin === null ? (isSame ? projection.lastUsage : null) : turnUsage(items, origin),
  };
}

/** Rebuilds the message side of a projection from a view. Always a new projection. */
export function materializeView(before: SessionProjection, view: CanonicalView, now: number): SessionProjection {
  const projection = reconcileManualConfigurationMarkers(before);
  if (!view.ready) return { ...projection, canonicalView: view, expectsView: true };
  const items = orderedView(view);
  const queued = queueOf(view);
  const queuedIds = new Set(queued.map(({ messageId }) => messageId));
  const waiting = queued
    .filter(({ messageId }) => !view.items.has(messageId))
    .map((entry) => queuedMessage(entry, items[0]?.message.sessionId ?? ''));
  const steering = queued.filter(({ queue }) => queue === 'steer').length;
  const markers = [...projection.markers.values()].filter((marker) => !isHiddenConfigurationMarker(marker));
  return {
    ...projection,
    ...turnOf(projection, view, items, now),
    canonicalView: view,
    expectsView: true,
    messages: new Map([...items.map(({ message }) => message), ...waiting].map((message) => [message.id, message])),
    streaming: new Set(items.filter(({ streaming }) => streaming).map(({ message }) => message.id)),
    timeline: [
      ...mergeMarkers(
        items.map(({ message }) => timelineEntry(message)),
        markers,
      ),
      ...waiting.map(timelineEntry),
    ],
    optimistic: remainingBubbles(projection, view, queuedIds),
    canonicalRowIds: rowIds(projection, view),
    queue: { steering, followUp: queued.length - steering },
    queueItemIds: queuedIds,
    queueModes: new Map(queued.map(({ messageId, queue }) => [messageId, queue])),
  };
}

/** A change has finished messages: their usage counts for the turn, and the speed of their output can be told. */
function finishMessages(projection: SessionProjection, input: ViewInput, now: number): SessionProjection {
  let { lastUsage, speedSample, outputStartedAt } = projection;
  const { tailTurnOrigin } = projection;
  for (const { streaming, message } of viewItemsOf(input)) {
    if (streaming || message.role !== 'assistant') continue;
    const { id, previousMessageId = id, createdAt, usage } = message;
    if (usage !== undefined && (!tailTurnOrigin || createdAt >= tailTurnOrigin)) lastUsage = usage;
    const startedAt = outputStartedAt.get(id) ?? outputStartedAt.get(previousMessageId);
    speedSample = outputSpeed(message, startedAt, now) ?? speedSample;
    outputStartedAt = removeEntry(removeEntry(outputStartedAt, id), previousMessageId);
  }
  return { ...projection, lastUsage, speedSample, outputStartedAt };
}

/** The projection after one more input of the view; the very same object when the view did not change. */
export function applySessionView(projection: SessionProjection, input: ViewInput, now: number): SessionProjection {
  const present = projection.canonicalView ?? emptyView();
  const view = reduceView(present, input);
  if (view === present) return projection;
  if (input.kind === 'delta' && view.ready && !view.needsSync) {
    const { message } = view.items.get(input['messageId'] as string) ?? {};
    if (message === undefined) return projection;
    const { messages, outputStartedAt } = projection;
    return {
      ...clearRetryState(projection),
      canonicalView: view,
      expectsView: true,
      messages: setEntry(messages, message.id, message),
      outputStartedAt: outputStartedAt.has(message.id) ? outputStartedAt : setEntry(outputStartedAt, message.id, now),
    };
  }
  const firstIds = rememberFirstIds(
    projection,
    viewItemsOf(input).map(({ message }) => message),
  );
  const materialized = materializeView({ ...projection, firstIds }, view, now);
  return input.kind === 'change' && view.revision > present.revision ? finishMessages(materialized, input, now) : materialized;
}
