// A session as the phone keeps it for the next start: its messages as a page of history, and beside it what no page says.
import { capText } from '../../../../../lib/cut-text';
import { fieldsOf, isName, isNumber, isRecord, isText, type JsonRecord, listOf, numberOr, present } from '../../../../../lib/json';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import { doubtedView, orderedView, VIEW_VERSION, type CanonicalView, type ViewInput } from './projection/canonical-view';
import { applyHistoryPage } from './projection/history-page';
import { type Marker, type NoticeMarker } from './projection/marker';
import { newestPages } from './projection/newest-pages';
import { reconcileManualConfigurationMarkers } from './projection/push-marker';
import { applyQueueSnapshot, applyTodosSnapshot } from './projection/queue-snapshot';
import { readList } from './projection/read-records';
import { createLiveProjection, createProjectorState, type SessionProjection } from './projection/session-projection';
import type { TodoItem } from './projection/session-records';
import { mergeMarkers } from './projection/timeline';
import { bytesOf } from './state/bytes-of';

/** How many messages a page of history holds. */
export const PAGE_SIZE = 50;

interface CachedSessionSnapshot {
  readonly page: JsonRecord;
  readonly loadedPages: number;
  readonly model?: ModelSelection;
  readonly thinkingLevel?: string;
  readonly presentation: Pick<SessionProjection, 'todos' | 'stats' | 'lastUsage' | 'earlierChanges'> & {
    readonly markers: readonly Marker[];
  };
  /** Epochs of the session's view that the computer has left. */
  readonly retired?: readonly string[];
}

const viewOf = (view: CanonicalView): ViewInput => ({
  version: VIEW_VERSION,
  kind: 'snapshot',
  boot: view.boot,
  epoch: view.epoch,
  revision: view.revision,
  items: orderedView(view),
  removed: [...view.tombstones],
  queue: view.queue,
  receipts: Object.fromEntries(view.receipts),
  busy: view.busy,
  turnStartedAt: view.turnStartedAt ?? null,
  ...present({ terminal: view.terminal }),
});

const noticeOf = ({ id, ts, text, customType, attribution, details }: NoticeMarker) => ({
  id: id.replace(/^nt_/, ''),
  ts,
  content: text,
  ...present({ customType, attribution, details }),
});

function durableSessionPage(projection: SessionProjection): JsonRecord {
  const {
    timeline,
    messages,
    markers,
    tools,
    subagents,
    historyCursor,
    busy,
    turnStartedAt,
    canonicalView: view,
  } = reconcileManualConfigurationMarkers(projection);
  const notices = [...markers.values()].filter((marker) => marker.kind === 'notice');
  const isOwnChange = (marker: NoticeMarker) =>
    marker.source === 'session-ui' && marker.metaKind === 'model' && marker.rawMeta !== undefined;
  return {
    // A view has them already.
    messages: view?.ready === true ? [] : timeline.flatMap(({ type, id }) => (type === 'message' ? (messages.get(id) ?? []) : [])),
    tools: [...tools.values()],
    subagents: [...subagents.values()],
    ...present({ nextCursor: historyCursor ?? undefined }),
    busy,
    turnStartedAt,
    meta: notices.filter(isOwnChange).map(({ rawMeta }) => rawMeta),
    notices: notices.filter((marker) => !isOwnChange(marker)).map(noticeOf),
    compactions: [...markers.values()].flatMap((marker) =>
      marker.kind === 'compact' && marker.compactionId !== undefined
        ? { id: marker.compactionId, ts: marker.ts, reason: 'auto', tokensBefore: marker.fromTokens }
        : [],
    ),
    ...(view?.ready === true ? { view: viewOf(view) } : {}),
  };
}

/** Every save writes the whole copy. */
const MOST_BYTES = 8 * 1024 * 1024;
const LONGEST_TEXT = 8192;

/** The messages with the longest texts cut short. It has no view, so that the first page from the computer takes the place of all of it. */
function shortPage(projection: SessionProjection): JsonRecord {
  const { canonicalView: _, ...said } = projection;
  const cut = (_name: string, value: unknown) => (isText(value) ? capText(value, LONGEST_TEXT) : value);
  return JSON.parse(JSON.stringify(durableSessionPage(said), cut)) as JsonRecord;
}

/** Its newest pages, so that no session becomes too long to be kept. */
export function cachedSession(
  session: SessionProjection,
  settings: { readonly model?: ModelSelection | undefined; readonly thinkingLevel?: string | undefined },
): CachedSessionSnapshot {
  const projection = newestPages(session);
  const { loadedHistoryPages: loadedPages, todos, stats, lastUsage, earlierChanges, markers, canonicalView } = projection;
  const page = durableSessionPage(projection);
  return {
    page: bytesOf(page) > MOST_BYTES ? shortPage(projection) : page,
    loadedPages,
    ...present(settings),
    presentation: { todos, stats, lastUsage, markers: [...markers.values()], ...present({ earlierChanges }) },
    ...present({ retired: canonicalView?.retired }),
  };
}

/** Whether the phone has heard anything of the session from the computer: a saved copy must not take its place. */
export function hasReceivedProjection(projection: SessionProjection | undefined): boolean {
  if (projection === undefined) return false;
  const { canonicalView, loadedHistoryPages, tools, subagents, pendingInteractions, markers, compacting, activityIntent } = projection;
  const known = [tools, subagents, pendingInteractions, markers].some(({ size }) => size > 0);
  return canonicalView !== undefined || loadedHistoryPages > 0 || known || compacting || activityIntent !== null;
}

export function asMessagesPage(value: unknown): JsonRecord | null {
  return isRecord(value) && Array.isArray(value['messages']) ? value : null;
}

/** The records, of which those that `goes` picks out have come to `end`. */
const atRest = (records: unknown, goes: (record: JsonRecord) => boolean, end: object) =>
  listOf(records).map((record) => (isRecord(record) && goes(record) ? { ...record, ...end } : record));

const isRunning = ({ status }: JsonRecord) => status === 'running';

/** The page of a session of which nothing is heard: whatever went on in it, its end is not known. */
function offlineSessionPage(page: JsonRecord): JsonRecord {
  const resting = { busy: false, turnStartedAt: null };
  const view = page['view'];
  return {
    ...page,
    ...resting,
    tools: atRest(page['tools'], isRunning, { status: 'success', historyResultMissing: true }),
    subagents: atRest(page['subagents'], isRunning, { status: 'parked' }),
    ...(isRecord(view)
      ? { view: { ...view, ...resting, items: atRest(view['items'], ({ streaming }) => streaming === true, { streaming: false }) } }
      : {}),
  };
}

const readMarker = (value: unknown) => {
  const { id, ts, kind } = fieldsOf(value);
  return isName(id) && isNumber(ts) && isName(kind) ? (value as Marker) : undefined;
};

/** The projection with a saved copy in it; null when the phone knows better, or there is no copy. */
export function seedCachedSession(known: SessionProjection | undefined, record: unknown, now: number): SessionProjection | null {
  const { page: saved, loadedPages, presentation, retired } = fieldsOf(record);
  const page = asMessagesPage(saved);
  if (page === null || hasReceivedProjection(known)) return null;
  const count = numberOr(loadedPages, 0);
  const pages = count > 0 ? count : Math.max(1, Math.ceil(listOf(page['messages']).length / PAGE_SIZE));
  const shown = fieldsOf(presentation) as Partial<CachedSessionSnapshot['presentation']>;
  // Notices and compactions of the page stand for markers that were saved as they are.
  const markers = new Map(readList(shown.markers, readMarker).map((marker) => [marker.id, marker]));
  const rest = markers.size > 0 ? { meta: [], notices: [], compactions: [] } : {};
  const before = { ...(known ?? createProjectorState()), markers };
  const seeded = applyHistoryPage(before, { ...offlineSessionPage(page), ...rest }, now, pages);
  const { canonicalView: view } = seeded;
  return reconcileManualConfigurationMarkers({
    ...seeded,
    ...(view === undefined ? withMarkers(seeded, markers) : { canonicalView: rejoined(view, listOf(retired).filter(isText)) }),
    expectsView: true,
    todos: known?.todos ?? shown.todos ?? null,
    stats: known?.stats ?? shown.stats ?? null,
    lastUsage: known?.lastUsage ?? shown.lastUsage ?? null,
    ...present({ earlierChanges: shown.earlierChanges }),
  });
}

const withMarkers = ({ markers: own, timeline }: SessionProjection, saved: ReadonlyMap<string, Marker>) => {
  const markers = new Map([...saved, ...own]);
  return {
    markers,
    timeline: mergeMarkers(
      timeline.filter(({ type }) => type === 'message'),
      [...markers.values()],
    ),
  };
};

/** The computer may have been restarted since the copy was made. */
const rejoined = (view: CanonicalView, retired: readonly string[]): CanonicalView => ({
  ...doubtedView(view),
  retired: [...new Set([...view.retired, ...retired])],
});

export interface PageRead {
  readonly page: JsonRecord | null;
  /** Of how many pages of the history it was joined. */
  readonly loaded: number;
  readonly todos?: readonly TodoItem[] | undefined;
  readonly queue?: JsonRecord | undefined;
}

/** An older program may have taken the place of the one that told views: its pages are all that there is then. `run` speaks now. */
export function withoutEndedView(
  known: SessionProjection | undefined,
  page: JsonRecord | null,
  run: string | null | undefined,
): SessionProjection | undefined {
  const { boot } = known?.canonicalView ?? {};
  if (known === undefined || boot === undefined || !isName(run) || boot === run || page === null || page['view'] !== undefined)
    return known;
  const { canonicalView: _view, expectsView: _isExpected, ...rest } = known;
  return rest;
}

export function applyConversationHistoryPage(
  known: SessionProjection | undefined,
  { page, loaded, todos, queue }: PageRead,
  now: number,
): SessionProjection | undefined {
  if (page === null) return known;
  const read = applyHistoryPage(known ?? createLiveProjection(), page, now, loaded);
  const listed = todos === undefined ? read : applyTodosSnapshot(read, todos);
  return queue === undefined ? listed : applyQueueSnapshot(listed, queue);
}
