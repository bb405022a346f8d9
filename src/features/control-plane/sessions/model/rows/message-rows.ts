// Maps a message to what it shows. What was made of a message is used again until something changes that its rows were made from:
// so a long session costs no more than what happens in it.
import { fieldsOf, isText, nameOr, numberOr, textOr } from '../../../../../../lib/json';
import { isTextPart } from '../projection/message-delta';
import { branchSummaryOf } from '../projection/notice-jobs';
import { isRegisteredImage } from '../projection/registered-image';
import type { SessionProjection } from '../projection/session-projection';
import type { Attachment, Message, MessagePart } from '../projection/session-records';
import { capNoticeText, messageText } from '../projection/session-text';
import { bubbleEntryId } from '../projection/timeline';
import type { UserRowPart } from './chat-row';
import { type ImageScope, type MessageImageScopes, messageImageScopes } from './image-scope';
import { partToItems, type RowItem, shownMessageId } from './part-rows';
import { validTurnTiming } from './turn-timing';

const SUMMARY_LABEL = 'role:compactionSummary';

/** The compaction that left a summary: the one of the same time, else the latest. */
function compactionIdOf({ markers }: SessionProjection, createdAt: number): string | undefined {
  const compactions = [...markers.values()].filter((marker) => marker.kind === 'compact');
  const confirmed = compactions.filter(({ compactionId }) => compactionId !== undefined);
  const own = confirmed.findLast(({ ts }) => ts === createdAt);
  return (
    own ?? confirmed.reduce<(typeof confirmed)[number] | undefined>((last, next) => (last && last.ts >= next.ts ? last : next), undefined)
  )?.compactionId;
}

function compactionSummaryItem(projection: SessionProjection, message: Message): RowItem | undefined {
  const part = message.parts.find(({ kind, label }) => kind === 'fallback' && label === SUMMARY_LABEL);
  if (part === undefined) return undefined;
  const { shortSummary, summary, tokensBefore } = fieldsOf(part.data);
  const text = isText(shortSummary) && shortSummary.trim() !== '' ? shortSummary : textOr(summary, '');
  return {
    row: {
      kind: 'compaction-summary',
      id: `cs_${message.id}`,
      summary: capNoticeText(text.trim()),
      tokensBefore: numberOr(tokensBefore, undefined),
      compactionId: compactionIdOf(projection, message.createdAt),
    },
  };
}

function systemItems(projection: SessionProjection, message: Message): readonly RowItem[] {
  if (message.developer === true) return [];
  const branches = message.parts
    .filter(({ kind, label, data }) => kind === 'fallback' && branchSummaryOf(label, data) !== undefined)
    .flatMap((part) => partToItems(projection, message, part));
  const summary = compactionSummaryItem(projection, message);
  if (summary !== undefined) return [...branches, summary];
  const text = capNoticeText(messageText(message).trim());
  return text === '' ? branches : [...branches, { row: { kind: 'notice', id: `s_${message.id}`, text, noticeKey: 'role:system' } }];
}

function filePart(file: Attachment, isImage: boolean): UserRowPart {
  const registered = isRegisteredImage(file) ? file : undefined;
  const { mime = '', url = '', name } = file;
  if (!isImage && !(mime.startsWith('image/') && (url.startsWith('data:') || registered !== undefined))) return { type: 'file', file };
  return { type: 'image', uri: url, name: nameOr(name, undefined), image: registered };
}

function userPart({ kind, text = '', image, attachment }: MessagePart, hasDisplayText: boolean): UserRowPart[] {
  if (kind === 'text') return hasDisplayText || text.trim() === '' ? [] : [{ type: 'text', text }];
  if (kind === 'image' && image !== undefined) return [filePart(image, true)];
  return kind === 'attachment' && attachment !== undefined ? [filePart(attachment, false)] : [];
}

/** A confirmed prompt keeps the row of the bubble that stood for it. */
function userRowId({ canonicalRowIds, optimistic }: SessionProjection, { id }: Message): string {
  const bubble = optimistic.find(({ boundMessageId }) => boundMessageId === id);
  return canonicalRowIds?.get(id) ?? (bubble === undefined ? `u_${id}` : bubbleEntryId(bubble.localId));
}

function userItems(projection: SessionProjection, message: Message): readonly RowItem[] {
  const display = message.displayText?.trim() ?? '';
  const parts = message.parts.flatMap((part) => userPart(part, display !== ''));
  if (display !== '') parts.unshift({ type: 'text', text: display });
  return parts.length === 0 ? [] : [{ row: { kind: 'user', id: userRowId(projection, message), parts } }];
}

/** The last text of an answer says whether more is coming, or how long the turn took. */
function assistantItems(projection: SessionProjection, message: Message, parts: readonly (readonly RowItem[])[]): readonly RowItem[] {
  const items: RowItem[] = [];
  for (const ofPart of parts) items.push(...ofPart);
  const last = items.findLastIndex((item) => 'row' in item && item.row.kind === 'assistant');
  const item = items[last];
  if (item === undefined || !('row' in item) || item.row.kind !== 'assistant') return items;
  const streaming = projection.streaming.has(message.id);
  items[last] = { row: { ...item.row, streaming, turnTiming: streaming ? undefined : validTurnTiming(message.turnTiming) } };
  return items;
}

/** What was made of one message. */
export interface MessageRows {
  readonly message: Message;
  readonly items: readonly RowItem[];
  /** The items of an answer by its parts, before the last text is marked. */
  readonly parts: readonly (readonly RowItem[])[];
  /** The images that the session had registered before this message; none of its own when it is written for the model. */
  readonly before: ImageScope;
  readonly scopes: MessageImageScopes | undefined;
}

/** Whether the two differ in their texts at most. */
function haveSameParts(a: Message, b: Message): boolean {
  if (a === b) return true;
  const fields = ['role', 'sessionId', 'createdAt', 'finishReason', 'developer', 'previousMessageId'] as const;
  return (
    a.parts.length === b.parts.length &&
    fields.every((field) => a[field] === b[field]) &&
    a.parts.every((part, index) => part === b.parts[index] || (isTextPart(part) && part.kind === b.parts[index]?.kind))
  );
}

/** Whether everything else is the same in both projections that the parts of a message are mapped with. */
function isUntouched(then: SessionProjection, now: SessionProjection, message: Message): boolean {
  const idOf = message.role === 'user' ? userRowId : shownMessageId;
  if (
    then.canonicalView?.boot !== now.canonicalView?.boot ||
    then.canonicalView?.epoch !== now.canonicalView?.epoch ||
    then.streaming.has(message.id) !== now.streaming.has(message.id) ||
    idOf(then, message) !== idOf(now, message)
  )
    return false;
  const { tools, subagents, markers } = now;
  if (then.tools === tools && then.subagents === subagents && then.markers === markers) return true;
  return message.parts.every(({ kind, toolCallId = '' }) => {
    if (kind === 'fallback') return then.markers === markers;
    if (kind !== 'tool') return true;
    const call = tools.get(toolCallId);
    return then.tools.get(toolCallId) === call && (call?.tool !== 'task' || then.subagents === subagents);
  });
}

/**
 * What a message shows, `before` being the images that the session had registered up to it. `known` was made of the message for the
 * projection `then`: it is used again as far as nothing has changed since.
 */
export function rowsOf(
  projection: SessionProjection,
  message: Message,
  before: ImageScope,
  then: SessionProjection | undefined,
  known: MessageRows | undefined,
): MessageRows {
  const isKnown =
    then !== undefined &&
    known?.before.key === before.key &&
    haveSameParts(known.message, message) &&
    isUntouched(then, projection, message);
  const last = isKnown ? known : undefined;
  if (last?.message === message) return last;
  const toolOf = (id: string) => projection.tools.get(id);
  const scopes = last === undefined && message.developer !== true ? messageImageScopes(message, before, toolOf) : last?.scopes;
  const made = { message, before, scopes };
  if (message.role === 'system') return { ...made, parts: [], items: systemItems(projection, message) };
  if (message.role === 'user') return { ...made, parts: [], items: userItems(projection, message) };
  const parts = message.parts.map((part, index) =>
    part === last?.message.parts[index] ? (last.parts[index] ?? []) : partToItems(projection, message, part, scopes?.parts[index]),
  );
  return { ...made, parts, items: assistantItems(projection, message, parts) };
}
