// Puts pages of a session's history into its projection. A page with the engine's view goes through that view; one without it
// replaces the messages of a projection that an older engine feeds.
import { setEntry } from '../../../../../../lib/growing-map';
import { present } from '../../../../../../lib/json';
import { materializeView } from './apply-view';
import { asOlderPart, type CanonicalView, emptyView, oldestOf, reduceView, viewItemsOf } from './canonical-view';
import { NEVER_ENDED } from './events/turn-events';
import { historyMarkers } from './history-markers';
import { joinMarkers, type Marker } from './marker';
import { isTextPart } from './message-delta';
import { withoutMessages } from './newest-pages';
import { arrivedAs, bubbleTarget, type OptimisticUser } from './optimistic-user';
import { reconcileManualConfigurationMarkers } from './push-marker';
import { readSessionPage, type SessionPage } from './session-page';
import {
  callOwner,
  createProjectorState,
  engineTurnOrigin,
  questionReceiptKey,
  resolveTurnStart,
  type SessionProjection,
} from './session-projection';
import type { Message, SubagentRecord, ToolRecord } from './session-records';
import { messageText } from './session-text';
import { bubbleEntryId, mergeMarkers, placeFromEnd, type Timeline, type TimelineEntry } from './timeline';
import { partSnapshotKey, rememberFirstIds } from './upsert-message';

/** The ended calls, with those question calls that a page shows as ended. */
function historicalAskTerminals(projection: SessionProjection, { tools, messages }: SessionPage): ReadonlySet<string> {
  const keys = new Set(projection.toolTerminalKeys);
  const onPage = { messages: new Map(messages.map((message) => [message.id, message])) };
  for (const call of tools) {
    if (call.tool !== 'ask' || call.status === 'running' || call.historyResultMissing === true) continue;
    const owner = callOwner(onPage, call) ?? callOwner(projection, call);
    if (owner !== undefined) keys.add(questionReceiptKey(owner, call.toolCallId));
  }
  return keys;
}

/** Whether a question call has ended for good, although the page holds it without its result. */
function hasEnded(projection: SessionProjection, call: ToolRecord, terminals: ReadonlySet<string>): boolean {
  const owner = callOwner(projection, call);
  return owner !== undefined && terminals.has(questionReceiptKey(owner, call.toolCallId));
}

/** Whether a record tells how the call ended. A history without the result does not, though it looks so; nor does a turn that was over. */
const knowsEnd = ({ status, historyResultMissing, error }: ToolRecord) =>
  status !== 'running' && historyResultMissing !== true && error !== NEVER_ENDED;

/** The page was read a moment ago: of a call whose end it does not know, the phone may know more. */
function mergeTools(projection: SessionProjection, page: SessionPage, terminals: ReadonlySet<string>): ReadonlyMap<string, ToolRecord> {
  const tools = new Map(projection.tools);
  for (const call of page.tools) {
    const own = tools.get(call.toolCallId);
    const isAhead = own !== undefined && !knowsEnd(call) && (own.status === 'running' || knowsEnd(own));
    const isClosedQuestion = own?.tool === 'ask' && call.historyResultMissing === true && hasEnded(projection, own, terminals);
    if (!isAhead && !isClosedQuestion) tools.set(call.toolCallId, call);
  }
  return tools;
}

const HEARD_LIVE: readonly unknown[] = ['running', 'done', 'error', 'aborted'];

/** A number that only grows while a subagent works. */
const workOf = ({ toolCount = 0, tokens = 0 }: SubagentRecord) => toolCount + tokens;

/**
 * The page was read a moment ago. Of a subagent that was still running then, the phone may know more, or less if it was away: the record
 * that has got further counts. One that has ended on the page has ended.
 */
function mergeSubagents({ subagents }: SessionProjection, page: SessionPage): ReadonlyMap<string, SubagentRecord> {
  const merged = new Map(subagents);
  for (const record of page.subagents) {
    const own = merged.get(record.subagentId);
    if (own === undefined || record.status !== 'running' || !HEARD_LIVE.includes(own.status)) merged.set(record.subagentId, record);
    else if (workOf(record) > workOf(own)) merged.set(record.subagentId, { ...own, ...record, ...present({ status: own.status }) });
  }
  return merged;
}

/** The phone may have missed that something was decided: an idle session waits for nothing, and no question outlives its call. */
function stillPending({ pendingInteractions, busy }: SessionProjection, tools: ReadonlyMap<string, ToolRecord>) {
  const open = [...pendingInteractions].filter(([, interaction]) => {
    const call = interaction.kind === 'question' ? tools.get(interaction.toolCallId ?? '') : undefined;
    return busy && (call === undefined || !knowsEnd(call));
  });
  return open.length === pendingInteractions.size ? pendingInteractions : new Map(open);
}

/** A streaming message may have got further on the phone than on the page. */
function longerText(message: Message, own: Message | undefined): Message {
  const parts = message.parts.map((part) => {
    const known = own?.parts.find(({ id }) => id === part.id);
    const isLonger = isTextPart(part) && known !== undefined && isTextPart(known) && (known.text ?? '').length > (part.text ?? '').length;
    return isLonger ? { ...part, text: known.text ?? '' } : part;
  });
  return { ...message, parts };
}

/** Of an answer that is being written the page may have more than the line has told so far: these pieces will still come. */
function piecesOnTheWay({ streaming, messages }: SessionProjection, page: SessionPage): SessionProjection['partSnapshots'] {
  const last = page.messages.at(-1);
  const written = page.messages.filter((message) => streaming.has(message.id) || (page.busy && message === last));
  return new Map(
    written.flatMap(({ id, parts }) =>
      parts.filter(isTextPart).flatMap(({ id: partId, text = '' }) => {
        const told = (streaming.has(id) && messages.get(id)?.parts.find((part) => part.id === partId)?.text) || '';
        return text !== told && text.includes(told) ? [[partSnapshotKey(id, partId), { told, before: told.length }] as const] : [];
      }),
    ),
  );
}

function bindBubble(bubble: OptimisticUser, messages: readonly Message[]): OptimisticUser {
  const target = bubbleTarget(bubble);
  const found = messages.find(
    (message) =>
      message.role === 'user' && (target === undefined ? messageText(message).trim() === bubble.text.trim() : message.id === target),
  );
  return found === undefined ? bubble : { ...bubble, ...arrivedAs(found.id) };
}

/** The usage of the last message of the running turn, or of the last one at all while the session is idle. */
function usageOf(projection: SessionProjection, page: SessionPage, origin: number | null): SessionProjection['lastUsage'] {
  const pageOrigin = engineTurnOrigin(page.turnStartedAt);
  const isSameTurn = page.busy && projection.busy && (pageOrigin === null || pageOrigin === projection.tailTurnOrigin);
  const counted = page.messages.findLast(
    ({ usage, createdAt }) => usage !== undefined && (!page.busy || (origin !== null && createdAt >= origin)),
  );
  return counted?.usage ?? (isSameTurn ? projection.lastUsage : null);
}

function applyLegacyPage(projection: SessionProjection, page: SessionPage, now: number, count: number): SessionProjection {
  const { busy } = page;
  const origin = busy ? (engineTurnOrigin(page.turnStartedAt) ?? (projection.busy ? projection.tailTurnOrigin : null) ?? null) : null;
  const terminals = historicalAskTerminals(projection, page);
  const messages = new Map(
    page.messages.map((message) => [
      message.id,
      projection.streaming.has(message.id) ? longerText(message, projection.messages.get(message.id)) : message,
    ]),
  );
  const history = historyMarkers(page, page.messages);
  const kept = new Map([...projection.markers].filter(([id, { kind }]) => kind === 'error' || (kind === 'compact' && history.has(id))));
  const markers = joinMarkers(kept, history);
  const optimistic = projection.optimistic.map((bubble) => bindBubble(bubble, page.messages));
  const timeline = optimistic
    .filter(({ placed, boundMessageId }) => placed === true && !messages.has(boundMessageId ?? ''))
    .reduce<Timeline>(
      (entries, { localId, ts }) => placeFromEnd(entries, { type: 'message', id: bubbleEntryId(localId), ts }),
      mergeMarkers(
        [...messages.values()].map(({ id, createdAt }) => ({ type: 'message', id, ts: createdAt })),
        [...markers.values()],
      ),
    );
  return reconcileManualConfigurationMarkers({
    ...createProjectorState(),
    ...present({ firstIds: projection.firstIds }),
    stats: projection.stats,
    resolvedQuestionKeys: projection.resolvedQuestionKeys,
    todos: projection.todos,
    queue: projection.queue,
    queueItemIds: projection.queueItemIds,
    toolTerminalKeys: terminals,
    partSnapshots: piecesOnTheWay(projection, page),
    busy,
    turnStartedAt: resolveTurnStart(busy, page.turnStartedAt, projection.busy ? projection.turnStartedAt : null, now),
    tailTurnOrigin: origin,
    tools: mergeTools(projection, page, terminals),
    subagents: mergeSubagents(projection, page),
    messages,
    markers,
    timeline,
    lastUsage: usageOf(projection, page, origin),
    optimistic,
    historyCursor: page.nextCursor ?? null,
    loadedHistoryPages: count,
  });
}

/** With the start of this page. Those that are out of sight say nothing any more. */
function startsOf({ pageStarts = new Map() }: SessionProjection, { view, nextCursor }: SessionPage, { items }: CanonicalView) {
  const starts = new Map([...pageStarts].filter(([id]) => items.has(id)));
  const first = view && viewItemsOf(view)[0]?.message.id;
  if (first !== undefined && nextCursor !== undefined) starts.set(first, nextCursor);
  return starts;
}

/** Puts a session's newest window into its projection; `count` is the number of pages that it was joined from. */
export function applyHistoryPage(before: SessionProjection, received: object, now: number, count = 1): SessionProjection {
  const page = readSessionPage(received);
  if (page.view === undefined) return before.canonicalView?.ready === true ? before : applyLegacyPage(before, page, now, count);
  const shown = before.canonicalView ?? emptyView();
  const view = reduceView(shown, page.view);
  const oldest = oldestOf(view.items.values());
  const messages = Array.from(view.items.values(), ({ message }) => message);
  const beyondGap = Array.from(shown.items.values()).flatMap(({ ordinal, message }) => (ordinal < oldest ? message : []));
  const projection = withoutMessages(before, beyondGap, messages);
  const known = { ...projection, messages: new Map(messages.map((message) => [message.id, message])) };
  const terminals = historicalAskTerminals(known, page);
  const tools = mergeTools(known, page, terminals);
  const { busy } = view.ready ? view : projection;
  const next: SessionProjection = {
    ...projection,
    tools,
    pendingInteractions: stillPending({ ...projection, busy }, tools),
    subagents: mergeSubagents(projection, page),
    toolTerminalKeys: terminals,
    markers: joinMarkers(projection.markers, historyMarkers(page, messages)),
    firstIds: rememberFirstIds(projection, messages),
    historyCursor: oldestOf(viewItemsOf(page.view)) <= oldest ? (page.nextCursor ?? null) : projection.historyCursor,
    loadedHistoryPages: count,
    pageStarts: startsOf(projection, page, view),
  };
  return materializeView(next, view, now);
}

/** Puts an older page in front of what is there. */
export function applyHistoryPrepend(projection: SessionProjection, received: object, now: number): SessionProjection {
  const page = readSessionPage(received);
  if (page.view !== undefined) {
    const older = { ...received, view: asOlderPart(page.view) };
    return applyHistoryPage(projection, older, now, projection.loadedHistoryPages + 1);
  }
  const placed = new Set(projection.timeline.map(({ id }) => id));
  const newMarkers = [...historyMarkers(page, page.messages).values()].filter(({ id }) => !placed.has(id));
  const entries: readonly TimelineEntry[] = [
    ...page.messages
      .filter(({ id }) => !placed.has(id) && placed.add(id))
      .map(({ id, createdAt }) => ({ type: 'message', id, ts: createdAt }) as const),
    ...newMarkers.map(({ id, ts }) => ({ type: 'marker', id, ts }) as const),
  ];
  const bubbles = projection.timeline.findIndex(({ id }) => !id.startsWith(bubbleEntryId('')));
  const start = bubbles < 0 ? projection.timeline.length : bubbles;
  const terminals = historicalAskTerminals(projection, page);
  const tools = new Map(projection.tools);
  for (const call of page.tools) {
    const own = tools.get(call.toolCallId);
    const keepsOwn =
      own?.tool === 'ask' && call.historyResultMissing === true && (own.status === 'running' || hasEnded(projection, own, terminals));
    if (!keepsOwn) tools.set(call.toolCallId, call);
  }
  return reconcileManualConfigurationMarkers({
    ...projection,
    messages: new Map([...projection.messages, ...page.messages.map((message) => [message.id, message] as const)]),
    markers: newMarkers.reduce<ReadonlyMap<string, Marker>>((markers, marker) => setEntry(markers, marker.id, marker), projection.markers),
    toolTerminalKeys: terminals,
    tools,
    subagents: new Map([...projection.subagents, ...page.subagents.map((record) => [record.subagentId, record] as const)]),
    timeline: [...projection.timeline.slice(0, start), ...entries, ...projection.timeline.slice(start)],
    historyCursor: page.nextCursor ?? null,
    loadedHistoryPages: projection.loadedHistoryPages + 1,
  });
}
