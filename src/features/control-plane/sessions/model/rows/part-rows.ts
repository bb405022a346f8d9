// Maps the parts of an answer to what they show: rows of their own, or activities that are gathered into groups later.
import { fieldsOf, isName, isRecord, isText, listOf, nameOr } from '../../../../../../lib/json';
import { projectAskToolResult } from '../../../prompts/model/ask/ask-tool-result';
import { branchSummaryOf } from '../projection/notice-jobs';
import { isRegisteredImage, registeredImages, uniqueImageContent, viewedToolImages } from '../projection/registered-image';
import type { SessionProjection } from '../projection/session-projection';
import type { Message, MessagePart, RegisteredImage, SubagentRecord, TodoSnapshot, ToolRecord } from '../projection/session-records';
import { jsonText, truncateOneLine } from '../projection/session-text';
import { todoSnapshotOf } from '../projection/todo-snapshot';
import type { ActivityStatus, ChatRow, SubagentRow, ToolGroupItem } from './chat-row';
import type { ImageScope } from './image-scope';
import { capToolResult, toolDisplayTitle, toolIconKey } from './tool-display';

const THOUGHT_LENGTH = 40;
const TASK_LENGTH = 80;
const LINE_LENGTH = 120;

export type RowItem =
  | {
      readonly row: ChatRow;
      /** On the row of a successful todo call: the list that it wrote, or null when that cannot be read. */
      readonly wrote?: TodoSnapshot | null;
    }
  | { readonly id: string; readonly activity: ToolGroupItem };

const nonEmpty = (text: string | undefined) => (text === '' ? undefined : text);

/** A message that goes on under a new id keeps its rows: they are named after the message as it first showed. */
export function shownMessageId({ messages, firstIds }: SessionProjection, { id, previousMessageId }: Message): string {
  if (previousMessageId === undefined || previousMessageId === '' || messages.has(previousMessageId)) return id;
  return firstIds?.get(id) ?? previousMessageId;
}

function textItems(
  projection: SessionProjection,
  message: Message,
  part: MessagePart,
  id: string,
  scope: ImageScope | undefined,
): RowItem[] {
  const { text = '' } = part;
  const trimmed = text.trim();
  // Models write a lone full stop when they have nothing to say beside a tool call.
  const isFiller =
    trimmed === '.' &&
    (projection.streaming.has(message.id) || message.finishReason === 'toolUse' || message.parts.some(({ kind }) => kind === 'tool'));
  if (trimmed === '' || isFiller) return [];
  const row = { kind: 'assistant', id: `t_${id}`, text, streaming: false } as const;
  if (!text.includes('![') && (scope?.images ?? 0) === 0) return [{ row }];
  const { boot = '', epoch = '' } = projection.canonicalView ?? {};
  const images = { sessionId: message.sessionId, messageId: message.id, partId: part.id, imageScope: scope };
  return [{ row: { ...row, ...images, imageGeneration: `${boot}:${epoch}` } }];
}

function thinkingItem({ streaming }: SessionProjection, message: Message, part: MessagePart, id: string): RowItem {
  const thought = truncateOneLine(part.text ?? '', THOUGHT_LENGTH);
  const activity = {
    icon: 'think',
    title: thought === '' ? '思考' : `思考：${thought}`,
    status: streaming.has(message.id) ? 'running' : 'done',
  } as const;
  return { id: `th_${id}`, activity };
}

function resultText(result: unknown): string {
  if (isText(result)) return result;
  return listOf(fieldsOf(result)['content'])
    .flatMap((entry) => (isRecord(entry) && entry['type'] === 'text' && isText(entry['text']) ? entry['text'] : []))
    .join('\n');
}

function subagentRow(record: SubagentRecord): SubagentRow {
  const { subagentId, nickname, identity, title, agentName, task, contextTokens, lastText, summary } = record;
  const status = record.status === 'running' || record.status === 'error' || record.status === 'aborted' ? record.status : 'done';
  const line = (text: string | undefined) => (isName(text) ? truncateOneLine(text, LINE_LENGTH) : undefined);
  return {
    kind: 'subagent',
    id: `sa_${subagentId}`,
    subagentId,
    status,
    nickname: [nickname, identity, title, agentName].find(isName) ?? '子代理',
    identity: isName(nickname) && isName(identity) && identity !== nickname ? identity : undefined,
    task: truncateOneLine(task || title || '', TASK_LENGTH),
    startedAt: record.startedAt,
    durationMs: record.durationMs,
    toolCount: record.toolCount,
    tokens: (contextTokens ?? record.tokens) || undefined,
    currentTool: nonEmpty(record.currentTool),
    currentToolDetail: nonEmpty(record.currentToolDetail),
    lastText: line(lastText),
    summary: status === 'running' ? undefined : line(summary),
  };
}

const callStatus = ({ status }: ToolRecord): ActivityStatus => (status === 'running' || status === 'error' ? status : 'done');

export function statusOfAll(statuses: readonly string[]): ActivityStatus {
  return statuses.includes('running') ? 'running' : statuses.includes('error') ? 'error' : 'done';
}

/** The call that spawned subagents, and a row for each of them. */
function taskItems(projection: SessionProjection, call: ToolRecord): RowItem[] {
  const spawned = [...projection.subagents.values()]
    .filter(({ parentToolCallId }) => parentToolCallId === call.toolCallId)
    .sort((a, b) => (a.startedAt ?? 0) - (b.startedAt ?? 0) || (a.subagentId < b.subagentId ? -1 : 1));
  const sum = (count: (record: SubagentRecord) => number | undefined) => spawned.reduce((total, record) => total + (count(record) ?? 0), 0);
  const row: ChatRow = {
    kind: 'task-spawn',
    id: `ts_${call.toolCallId}`,
    status: spawned.length === 0 ? callStatus(call) : statusOfAll(spawned.map(({ status }) => status ?? '')),
    title: spawned.length > 0 ? `派生 ${spawned.length} 个子代理并行处理` : call.title || '派生子代理',
    count: spawned.length,
    totalCalls: sum(({ toolCount }) => toolCount),
    totalTokens: sum(({ contextTokens, tokens }) => contextTokens ?? tokens),
  };
  return [{ row }, ...spawned.map((record) => ({ row: subagentRow(record) }))];
}

function todoItem(call: ToolRecord): RowItem {
  const snapshot = todoSnapshotOf(call);
  const state = call.status === 'error' ? '待办更新失败' : call.status === 'running' ? '正在更新待办' : undefined;
  const row: ChatRow = { kind: 'todo', id: `td_${call.toolCallId}`, items: snapshot?.items ?? [], delta: state };
  return call.status === 'success' ? { row, wrote: snapshot } : { row };
}

function activityItem(toolCallId: string, call: ToolRecord | undefined): RowItem {
  const icon = toolIconKey(call?.tool);
  const images = registeredImages(call?.images);
  const { result, fileChanges = [] } = call ?? {};
  return {
    id: `c_${toolCallId}`,
    activity: {
      tool: call?.tool || 'unknown',
      icon,
      title: call === undefined ? '工具调用' : toolDisplayTitle(call),
      status: call === undefined ? 'done' : callStatus(call),
      durationMs: call?.durationMs,
      startedAt: call?.status === 'running' ? call.startedAt : undefined,
      fileChanges: fileChanges.length > 0 ? fileChanges : undefined,
      result: icon === 'tool' && isText(result) && result.trim() !== '' ? capToolResult(result) : undefined,
      images: images.length > 0 ? images : undefined,
      imageError: images.length > 0 ? nonEmpty(call?.error) : undefined,
    },
  };
}

function imageGroupRow(sessionId: string, call: ToolRecord, images: readonly RegisteredImage[]): ChatRow {
  const { toolCallId, title, args, durationMs, result } = call;
  const shown = resultText(result);
  const tool = {
    id: toolCallId,
    title,
    args: args === undefined ? undefined : capToolResult(jsonText(args, 2) ?? ''),
    durationMs,
    result: shown === '' ? undefined : capToolResult(shown),
  };
  return { kind: 'image-group', id: `ig_${sessionId}_${toolCallId}`, sessionId, images, tools: [tool] };
}

function questionRow({ toolCallId, args, result, status = 'error' }: ToolRecord): ChatRow {
  const { question, outcome, preview } = projectAskToolResult(args, result, status);
  return { kind: 'question', id: `q_${toolCallId}`, question, answered: outcome === 'answered', outcome, answerPreview: preview };
}

function toolItems(projection: SessionProjection, { sessionId }: Message, { toolCallId = '' }: MessagePart): readonly RowItem[] {
  const call = projection.tools.get(toolCallId);
  if (call === undefined) return [activityItem(toolCallId, call)];
  const viewed = call.images === undefined ? [] : uniqueImageContent(viewedToolImages(call));
  if (viewed.length > 0) return [{ row: imageGroupRow(sessionId, call, viewed) }];
  if (call.tool === 'ask') return call.status === 'running' ? [] : [{ row: questionRow(call) }];
  if (call.tool === 'todo') return [todoItem(call)];
  return call.tool === 'task' ? taskItems(projection, call) : [activityItem(toolCallId, call)];
}

function attachmentRow({ kind, image, attachment }: MessagePart, id: string): ChatRow {
  const file = (kind === 'image' ? image : attachment) ?? {};
  const { mime, url, name } = file;
  const shownName = nameOr(name, undefined);
  if (isText(mime) && mime.startsWith('image/') && isName(url))
    return { kind: 'image', id, uri: url, image: isRegisteredImage(file) ? file : undefined, name: shownName };
  return { kind: 'fallback', id, rawType: kind, text: shownName ?? '[附件]' };
}

function fallbackRows({ markers }: SessionProjection, message: Message, { label = '', data }: MessagePart, id: string): ChatRow[] {
  const summary = branchSummaryOf(label, data)?.summary;
  if (summary === undefined) return [{ kind: 'fallback', id: `fb_${id}`, rawType: label, text: label }];
  const noticeKey = 'branch.summary';
  const isKnown = [...markers.values()].some(
    (marker) => marker.kind === 'notice' && marker.noticeKey === noticeKey && marker.text === summary && marker.ts === message.createdAt,
  );
  return isKnown ? [] : [{ kind: 'notice', id: `bs_${id}`, noticeKey, text: summary }];
}

export function partToItems(projection: SessionProjection, message: Message, part: MessagePart, scope?: ImageScope): readonly RowItem[] {
  if (part.kind === 'tool') return toolItems(projection, message, part);
  const id = `${shownMessageId(projection, message)}_${part.id}`;
  switch (part.kind) {
    case 'text':
      return textItems(projection, message, part, id, scope);
    case 'thinking':
      return [thinkingItem(projection, message, part, id)];
    case 'compaction':
      return [{ row: { kind: 'compact', id: `cp_${id}`, fromTokens: part.tokensBefore ?? 0, toTokens: 0 } }];
    case 'command':
      return [{ row: { kind: 'notice', id: `cmd_${id}`, text: `/${part.command ?? ''}`, noticeKey: 'command.output' } }];
    case 'image':
    case 'attachment':
      return [{ row: attachmentRow(part, `att_${id}`) }];
    case 'redactedThinking':
      return [{ row: { kind: 'fallback', id: `rt_${id}`, rawType: part.kind, text: '已隐藏的推理' } }];
    case 'fallback':
      return fallbackRows(projection, message, part, id).map((row) => ({ row }));
    default:
      return [{ row: { kind: 'fallback', id: `fb_${id}`, rawType: `part:${part.kind}`, text: `未支持的内容块 ${part.kind}` } }];
  }
}
