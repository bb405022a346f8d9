// As much of a session as the phone holds, however long it becomes: its newest pages. The computer has all of it, and whoever reads
// further back gets it from there.
import type { SessionProjection } from './session-projection';
import { messageText } from './session-text';

/** So much stays at least, unless more is said in it than this. */
const PAGES = 2;
const MESSAGES = 100;
const MOST_LETTERS = 2 ** 21;

const without = <Key, Value>(map: ReadonlyMap<Key, Value>, keys: ReadonlySet<Key>): ReadonlyMap<Key, Value> =>
  new Map([...map].filter(([key]) => !keys.has(key)));

/** The very same projection where there is no older page to leave. */
export function newestPages(projection: SessionProjection): SessionProjection {
  const { timeline, messages, pageStarts, canonicalView: view } = projection;
  // An older computer sends as many pages each time, and nothing else stays.
  if (view?.ready !== true) return { ...projection, loadedHistoryPages: Math.min(projection.loadedHistoryPages, PAGES) };
  let [count, letters] = [0, 0];
  const from = timeline.findLastIndex(({ id }) => {
    const message = messages.get(id);
    if (message === undefined) return false;
    count++;
    letters += messageText(message).length;
    return (count >= MESSAGES || letters > MOST_LETTERS) && pageStarts?.has(id) === true;
  });
  const first = timeline[from];
  if (first === undefined || from === 0) return projection;

  const left = timeline.slice(0, from).flatMap(({ id }) => messages.get(id) ?? []);
  const ids = new Set(left.map(({ id }) => id));
  const calls = new Set(left.flatMap(({ parts }) => parts.flatMap(({ toolCallId }) => toolCallId ?? [])));
  const replaced = new Set(left.flatMap(({ previousMessageId }) => previousMessageId ?? []));
  return {
    ...projection,
    timeline: timeline.slice(from),
    messages: without(messages, ids),
    markers: new Map([...projection.markers].filter(([, { ts }]) => ts >= first.ts)),
    tools: without(projection.tools, calls),
    subagents: new Map([...projection.subagents].filter(([, { parentToolCallId }]) => !calls.has(parentToolCallId ?? ''))),
    canonicalView: {
      ...view,
      items: without(view.items, ids),
      tombstones: new Set([...view.tombstones].filter((id) => !replaced.has(id))),
    },
    firstIds: without(projection.firstIds ?? new Map<string, string>(), ids),
    canonicalRowIds: without(projection.canonicalRowIds ?? new Map<string, string>(), ids),
    pageStarts: without(pageStarts ?? new Map<string, string>(), ids),
    historyCursor: pageStarts?.get(first.id) ?? null,
    loadedHistoryPages: 1,
  };
}
