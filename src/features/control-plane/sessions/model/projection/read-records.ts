// The border between what an engine sent and what the projector relies on. A record that is as it should be comes back as it
// is; a field of the wrong type is left out, so that nothing behind this border has to expect it.
import {
  fieldsOf,
  isFlag,
  isName,
  isNumber,
  isRecord,
  isText,
  isTime,
  type JsonRecord,
  listOf,
  nameOr,
  orMissing,
  textOr,
} from '../../../../../../lib/json';
import type { ViewQueueEntry, RequestReceipt } from '../../../../../../shared/agent-contract/mobile-sync/view';
import type { FileChange, Message, MessagePart, SessionStats, SubagentRecord, ToolRecord } from './session-records';

/** The entries that can be read. */
export function readList<T>(value: unknown, read: (entry: unknown) => T | undefined): readonly T[] {
  const entries: T[] = [];
  for (const entry of listOf(value)) {
    const known = read(entry);
    if (known !== undefined) entries.push(known);
  }
  return entries;
}

type Check<T> = readonly [field: keyof T & string, holds: (value: unknown) => boolean];
type Checks<T> = ReadonlyMap<string, Check<T>[1]>;

const fieldsThat = <T>(holds: (value: unknown) => boolean, ...names: readonly (keyof T & string)[]): readonly Check<T>[] =>
  names.map((field) => [field, holds]);

/** The record without the fields that fail their check; the very same one when all hold. */
function checked<T>(record: JsonRecord, checks: Checks<T>): JsonRecord {
  let copy: Record<string, unknown> | undefined;
  // A record has few of the fields that it may have.
  for (const field in record) {
    const value = record[field];
    if (value === undefined || checks.get(field)?.(value) !== false) continue;
    copy ??= { ...record };
    delete copy[field];
  }
  return copy ?? record;
}

const isTextOrNone = orMissing(isText);
const isAttachment = (value: unknown) =>
  isRecord(value) &&
  [value['mime'], value['url'], value['name'], value['assetId']].every(isTextOrNone) &&
  orMissing(isNumber)(value['size']);

const PART: Checks<MessagePart> = new Map([
  ...fieldsThat<MessagePart>(isText, 'text', 'toolCallId', 'command', 'label'),
  ...fieldsThat<MessagePart>(isNumber, 'tokensBefore'),
  ...fieldsThat<MessagePart>(isAttachment, 'image', 'attachment'),
]);

function readPart(value: unknown): MessagePart {
  const part = checked(fieldsOf(value), PART);
  const { id, kind } = part;
  return (isName(id) && isName(kind)
    ? part
    : { ...part, id: nameOr(id, 'unknown'), kind: nameOr(kind, 'unknown') }) as unknown as MessagePart;
}

const isUsage = (value: unknown) => isRecord(value) && isNumber(value['inputTokens']) && isNumber(value['outputTokens']);

const MESSAGE: Checks<Message> = new Map([
  ...fieldsThat<Message>(isText, 'previousMessageId', 'finishReason', 'displayText'),
  ...fieldsThat<Message>(isFlag, 'queued', 'steering', 'developer'),
  ...fieldsThat<Message>(isUsage, 'usage'),
  ...fieldsThat<Message>(isRecord, 'error'),
]);

/** Undefined without an id. */
export function readMessage(value: unknown): Message | undefined {
  if (!isRecord(value) || !isName(value['id'])) return undefined;
  const message = checked(value, MESSAGE) as unknown as Message;
  const { sessionId, role, createdAt, parts } = message;
  const read = listOf(parts).map(readPart);
  const isWhole = isText(sessionId) && isText(role) && isTime(createdAt) && Array.isArray(parts);
  if (isWhole && read.every((part, index) => part === parts[index])) return message;
  return {
    ...message,
    sessionId: textOr(sessionId, ''),
    role: textOr(role, 'assistant'),
    createdAt: isTime(createdAt) ? createdAt : 0,
    parts: read,
  };
}

export function readFileChanges(value: unknown): readonly FileChange[] {
  return readList(value, (change) =>
    isRecord(change) && isText(change['path']) && isNumber(change['additions']) && isNumber(change['deletions'])
      ? (change as unknown as FileChange)
      : undefined,
  );
}

const TOOL: Checks<ToolRecord> = new Map([
  ...fieldsThat<ToolRecord>(isText, 'messageId', 'tool', 'title', 'intent', 'status', 'error'),
  ...fieldsThat<ToolRecord>(isNumber, 'startedAt', 'durationMs'),
  ...fieldsThat<ToolRecord>(isRecord, 'args'),
  ...fieldsThat<ToolRecord>(Array.isArray, 'images'),
  ...fieldsThat<ToolRecord>(isFlag, 'historyResultMissing'),
  ...fieldsThat<ToolRecord>((value) => Array.isArray(value) && readFileChanges(value).length === value.length, 'fileChanges'),
]);

export function readToolRecord(value: unknown): ToolRecord | undefined {
  return isRecord(value) && isName(value['toolCallId']) ? (checked(value, TOOL) as unknown as ToolRecord) : undefined;
}

const SUBAGENT: Checks<SubagentRecord> = new Map([
  ...fieldsThat<SubagentRecord>(isText, 'parentToolCallId', 'status', 'nickname', 'identity', 'title', 'agentName', 'task', 'lastText'),
  ...fieldsThat<SubagentRecord>(isText, 'currentTool', 'currentToolDetail', 'resolvedModel', 'summary'),
  ...fieldsThat<SubagentRecord>(isNumber, 'startedAt', 'toolCount', 'tokens', 'contextTokens', 'cost', 'durationMs'),
  ...fieldsThat<SubagentRecord>(Array.isArray, 'recentTools'),
]);

export function readSubagent(value: unknown): SubagentRecord | undefined {
  return isRecord(value) && isName(value['subagentId']) ? (checked(value, SUBAGENT) as unknown as SubagentRecord) : undefined;
}

const STATS: Checks<SessionStats> = new Map(
  fieldsThat<SessionStats>(isNumber, 'outputTokens', 'cost', 'contextUsed', 'contextLimit', 'cacheReadTokens', 'cacheWriteTokens'),
);

export function readStats(value: unknown): SessionStats | undefined {
  return isRecord(value) && isNumber(value['inputTokens']) ? (checked(value, STATS) as unknown as SessionStats) : undefined;
}

export function readQueueEntry(value: unknown): ViewQueueEntry | undefined {
  if (!isRecord(value)) return undefined;
  const { messageId, text, timestamp, queue } = value;
  return isName(messageId) && isText(text) && isNumber(timestamp) && isText(queue) ? (value as unknown as ViewQueueEntry) : undefined;
}

export function readReceipt(value: unknown): RequestReceipt | undefined {
  return isRecord(value) && isText(value['state']) ? (value as unknown as RequestReceipt) : undefined;
}
