// As much of a session as the phone holds, however long it becomes: its newest pages. The computer has all of it, and whoever reads
// further back gets it from there.
import { withoutMembers } from '../../../../../../lib/set-members';
import { changeRoundsOf } from '../state/change-rounds';
import { questionReceiptKey, type SessionProjection } from './session-projection';
import type { Message } from './session-records';
import { messageText } from './session-text';

/** How much stays at least, unless its messages have more letters than this. */
const PAGES = 2;
const MESSAGES = 100;
const MOST_LETTERS = 2 ** 21;
const MOST_CHANGES = 200;

const without = <Key, Value>(map: ReadonlyMap<Key, Value> | undefined, keys: ReadonlySet<Key>): ReadonlyMap<Key, Value> =>
  new Map([...(map ?? [])].filter(([key]) => !keys.has(key)));

const callsOf = (messages: readonly Message[]) => messages.flatMap(({ parts }) => parts.flatMap(({ toolCallId }) => toolCallId ?? []));

/** Without what belonged to messages that the phone holds no more; `held` are the others. */
export function withoutMessages(projection: SessionProjection, left: readonly Message[], held: readonly Message[]): SessionProjection {
  if (left.length === 0) return projection;
  const { markers, tools, toolTerminalKeys, subagents, firstIds, canonicalRowIds, pageStarts } = projection;
  const ids = new Set(left.map(({ id }) => id));
  // A message that goes on under a new id keeps its calls.
  const kept = new Set(callsOf(held));
  const calls = new Set(callsOf(left).filter((id) => !kept.has(id)));
  const start = held.reduce((least, { createdAt }) => Math.min(least, createdAt), Infinity);
  return {
    ...projection,
    // What was said between messages.
    markers: new Map([...markers].filter(([, { ts }]) => ts >= start)),
    tools: without(tools, calls),
    toolTerminalKeys: withoutMembers(
      toolTerminalKeys,
      Array.from(calls, (id) => questionReceiptKey(left[0]?.sessionId, id)),
    ),
    subagents: new Map([...subagents].filter(([, { parentToolCallId }]) => !calls.has(parentToolCallId ?? ''))),
    firstIds: without(firstIds, ids),
    canonicalRowIds: without(canonicalRowIds, ids),
    pageStarts: without(pageStarts, ids),
    earlierChanges: [],
  };
}

/** Whether so much has come since a page was read that a new one is due: the phone can leave whole pages only. */
export const needsPageStart = ({ timeline, pageStarts, canonicalView }: SessionProjection) =>
  canonicalView?.ready === true && timeline.length - timeline.findLastIndex(({ id }) => pageStarts?.has(id)) > 2 * MESSAGES;

/** The very same projection where there is no older page to leave. */
export function newestPages(projection: SessionProjection): SessionProjection {
  const { timeline, messages, pageStarts, canonicalView: view, optimistic } = projection;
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
  const held = without(messages, new Set(left.map(({ id }) => id)));
  const onTheWay = new Set(optimistic.map(({ localId }) => localId));
  const receipts = [...view.receipts].filter(
    ([, { clientRequestId = '' }], at) => at >= view.receipts.size - MESSAGES || onTheWay.has(clientRequestId),
  );
  return {
    ...withoutMessages(projection, left, [...held.values()]),
    timeline: timeline.slice(from),
    messages: held,
    canonicalView: {
      ...view,
      items: new Map([...view.items].filter(([id]) => held.has(id))),
      receipts: new Map(receipts),
      tombstones: new Set([...view.tombstones].slice(-MESSAGES)),
    },
    historyCursor: pageStarts?.get(first.id) ?? null,
    loadedHistoryPages: 1,
    earlierChanges: changeRoundsOf({ ...projection, timeline: timeline.slice(0, from) }).slice(-MOST_CHANGES),
  };
}
