// Turns the projection of a session into the rows of its conversation, in this order: the timeline, what waits in the engine's
// queue, what this phone is still sending, and what the engine only counts.
import { setEntry } from '../../../../../../lib/growing-map';
import { present } from '../../../../../../lib/json';
import { sameFact } from '../../../../../../lib/same-fact';
import { isHiddenConfigurationMarker } from '../projection/marker';
import { hasArrived, isOnItsWay, isQueued, type OptimisticUser, queuedTexts, UNSAID } from '../projection/optimistic-user';
import { uniqueImageContent } from '../projection/registered-image';
import { isLive, type SessionProjection } from '../projection/session-projection';
import type { TodoSnapshot } from '../projection/session-records';
import { messageText, truncateOneLine } from '../projection/session-text';
import { grownMessages } from '../projection/text-growth';
import { bubbleEntryId } from '../projection/timeline';
import { projectTodoDisplays } from '../projection/todo-snapshot';
import type { AssistantRow, ChatRow, HeldRow, ImageGroupRow, ToolGroupItem, ToolGroupRow, UserRow } from './chat-row';
import { EMPTY_IMAGE_SCOPE } from './image-scope';
import { markerToRow } from './marker-row';
import { type MessageRows, rowsOf } from './message-rows';
import { type RowItem, statusOfAll } from './part-rows';
import { looksSame, type RowCache, stabilizeRows, withoutTwins } from './row-cache';

const HELD_LENGTH = 120;

function bubbleRow({ localId, text, parts = [{ type: 'text', text }], unconfirmed, failed, why, boundMessageId }: OptimisticUser): UserRow {
  const base = { kind: 'user', id: bubbleEntryId(localId), parts } as const;
  if (unconfirmed === true) return { ...base, unconfirmed };
  if (failed === true) return { ...base, failed, why };
  return boundMessageId === undefined ? { ...base, deliveryState: 'sending' } : base;
}

/** What messages and markers show; `made` gets what was made of each message. */
function timelineItems(projection: SessionProjection, last: RowCache, made: Map<string, MessageRows>): readonly RowItem[] {
  const { timeline, messages, markers, optimistic } = projection;
  const bubbles = new Map(optimistic.map((bubble) => [bubbleEntryId(bubble.localId), bubble]));
  const items: RowItem[] = [];
  let scope = EMPTY_IMAGE_SCOPE;
  for (const { type, id } of timeline) {
    if (type === 'marker') {
      const marker = markers.get(id);
      if (marker !== undefined && !isHiddenConfigurationMarker(marker)) items.push({ row: markerToRow(projection, marker) });
      continue;
    }
    const bubble = bubbles.get(id);
    const isElsewhere = bubble === undefined || hasArrived(projection, bubble) || isQueued(projection, bubble);
    if (!isElsewhere) items.push({ row: bubbleRow(bubble) });
    const message = messages.get(id);
    if (message === undefined) continue;
    const rows = rowsOf(projection, message, scope, last.projection, last.messages.get(id));
    made.set(id, rows);
    if (message.queued !== true) items.push(...rows.items);
    scope = rows.scopes?.after ?? scope;
  }
  return items;
}

/** The engine's queue: messages that it shows, and those that it only counts. */
function queuedRows({ timeline, messages, queueModes }: SessionProjection): HeldRow[] {
  const rows: HeldRow[] = [];
  for (const { id } of timeline) {
    const message = messages.get(id);
    if (message?.queued !== true || message.role !== 'user') continue;
    const text = truncateOneLine(messageText(message), HELD_LENGTH) || '排队中';
    rows.push({ kind: 'held', id: `h_${id}`, text, queue: queueModes?.get(id) ?? (message.steering === true ? 'steer' : 'followUp') });
  }
  return rows;
}

function sendingRows(projection: SessionProjection): ChatRow[] {
  if (projection.optimistic.length === 0) return [];
  const placed = new Set(projection.timeline.map(({ id }) => id));
  return projection.optimistic.flatMap((bubble): ChatRow[] => {
    const { localId, text, parts, boundMessageId } = bubble;
    if (hasArrived(projection, bubble) || isQueued(projection, bubble) || placed.has(bubbleEntryId(localId))) return [];
    if (!isOnItsWay(bubble)) return [bubbleRow(bubble)];
    if (isLive(projection))
      return [
        {
          kind: 'held',
          id: `h_sending_${localId}`,
          text,
          queue: boundMessageId === undefined ? 'sending' : 'confirming',
          ...present({ parts }),
        },
      ];
    // The status line lists it.
    return projection.busy ? [] : [bubbleRow(bubble)];
  });
}

function countedRows(projection: SessionProjection, held: number): HeldRow[] {
  const { queue, queueModes } = projection;
  const rows = queuedTexts(projection).map(({ id, text }): HeldRow => ({
    kind: 'held',
    id: `h_queue_${id}`,
    text,
    queue: queueModes?.get(id),
  }));
  for (let count = held + rows.length; count < queue.steering; count++)
    rows.push({ kind: 'held', id: `h_queue_fill_${count}`, text: UNSAID });
  return rows;
}

/** Todo calls show what they changed; the others among them are left out. */
function showTodos(items: readonly RowItem[], todos: SessionProjection['todos']): readonly RowItem[] {
  const calls: { readonly id: string; readonly snapshot: TodoSnapshot | null }[] = [];
  for (const item of items) if ('row' in item && item.wrote !== undefined) calls.push({ id: item.row.id, snapshot: item.wrote });
  if (calls.length === 0) return items;
  const displays = projectTodoDisplays(calls);
  const shown: RowItem[] = [];
  for (const item of items) {
    const display = 'row' in item && item.wrote !== undefined ? displays.get(item.row.id) : undefined;
    if (!('row' in item) || item.wrote === undefined || item.row.kind !== 'todo') shown.push(item);
    else if (display !== undefined) {
      const { snapshot, delta = '当前待办清单' } = display;
      shown.push({ row: { ...item.row, items: snapshot?.items ?? todos ?? [], delta } });
    }
  }
  return shown;
}

function groupRow(id: string, items: readonly ToolGroupItem[]): ToolGroupRow {
  return {
    kind: 'tool-group',
    id: `grp_${id}`,
    status: statusOfAll(items.map(({ status }) => status)),
    count: items.length,
    recent: items.slice(-2).map(({ icon, title }) => ({ icon, title })),
    items,
  };
}

function mergeImages(group: ImageGroupRow, next: ImageGroupRow): ImageGroupRow {
  const known = new Set(group.tools.map(({ id }) => id));
  return {
    ...group,
    images: uniqueImageContent([...group.images, ...next.images]),
    tools: [...group.tools, ...next.tools.filter(({ id }) => !known.has(id))],
  };
}

/** Gathers consecutive activities into groups, and neighbouring images into one. */
function groupRows(items: readonly RowItem[]): ChatRow[] {
  const rows: ChatRow[] = [];
  let run: { readonly id: string; readonly items: ToolGroupItem[] } | undefined;
  const closeRun = () => {
    if (run !== undefined) rows.push(groupRow(run.id, run.items));
    run = undefined;
  };
  for (const item of items) {
    if ('activity' in item) {
      run ??= { id: item.id, items: [] };
      run.items.push(item.activity);
      continue;
    }
    closeRun();
    const { row } = item;
    const last = rows.at(-1);
    if (row.kind === 'image-group' && last?.kind === 'image-group' && last.sessionId === row.sessionId)
      rows[rows.length - 1] = mergeImages(last, row);
    else rows.push(row);
  }
  closeRun();
  return rows;
}

function makeRows(projection: SessionProjection, last: RowCache): RowCache {
  const messages = new Map<string, MessageRows>();
  const shown = groupRows(showTodos(timelineItems(projection, last, messages), projection.todos));
  const sending = sendingRows(projection);
  // Why the first prompt failed may be known before its message is: it stands below the prompt all the same.
  const isFirst = projection.messages.size === 0;
  const rows = isFirst ? [...sending, ...shown] : [...shown, ...queuedRows(projection), ...sending];
  rows.push(...countedRows(projection, rows.filter(({ kind }) => kind === 'held').length));
  const unique = withoutTwins(rows);
  return { projection, messages, rows: stabilizeRows(unique, last.rows), hasTwins: unique !== rows };
}

/** The row that takes the place of `old`: none when they look the same, undefined when more than a text has changed. */
function grownRow(old: RowItem | undefined, item: RowItem): AssistantRow | null | undefined {
  if (old === undefined) return undefined;
  if (old === item) return null;
  if ('activity' in old) return 'activity' in item && sameFact(old.activity, item.activity) ? null : undefined;
  if (!('row' in item)) return undefined;
  if (looksSame(old.row, item.row)) return null;
  return item.row.kind === 'assistant' && item.row.id === old.row.id ? item.row : undefined;
}

/** The rows after some answers have grown; undefined when that changes more than the texts of their rows. */
function growRows(projection: SessionProjection, last: RowCache, grown: readonly string[]): RowCache | undefined {
  let { rows, messages } = last;
  if (last.hasTwins === true) return undefined;
  for (const id of grown) {
    const before = messages.get(id);
    const message = projection.messages.get(id);
    if (before === undefined || message === undefined) return undefined;
    const made = rowsOf(projection, message, before.before, last.projection, before);
    if (made.items.length !== before.items.length) return undefined;
    messages = setEntry(messages, id, made);
    for (const [index, item] of made.items.entries()) {
      const row = grownRow(before.items[index], item);
      if (row === null) continue;
      const at = rows.findLastIndex((other) => other.id === row?.id);
      if (row === undefined || at < 0) return undefined;
      const next = rows.slice();
      next[at] = row;
      rows = next;
    }
  }
  return { projection, messages, rows };
}

/** `grown`: the answers that have more text than in the last projection, if nothing else has changed since. */
export function projectChatRows(
  projection: SessionProjection,
  last: RowCache,
  grown = last.projection && grownMessages(last.projection, projection),
): { readonly rows: readonly ChatRow[]; readonly cache: RowCache } {
  const cache = (grown && growRows(projection, last, grown)) ?? makeRows(projection, last);
  return { rows: cache.rows, cache };
}
