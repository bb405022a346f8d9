// The line below the rows: what the session is doing right now, in a few words.
import { capStart } from '../../../../../../lib/cut-text';
import { isOnItsWay, isQueued } from '../projection/optimistic-user';
import type { SessionProjection } from '../projection/session-projection';
import type { Message, ToolRecord } from '../projection/session-records';
import { endOfLine } from '../projection/session-text';
import type { TailStatus, UsageLine } from './chat-row';

const TICKER_LENGTH = 48;
const SENTENCE_MARKS = '。！？.；;，,、…：:';

/** The last sentence of a text, as far as there is room for it. */
export function thinkingTicker(text: string): string | undefined {
  const line = endOfLine(text, 2 * TICKER_LENGTH);
  const lastMark = (end: number) => {
    let at = end;
    while (at >= 0 && !SENTENCE_MARKS.includes(line.charAt(at))) at--;
    return at;
  };
  const mark = lastMark(line.length - 1);
  let sentence = line.slice(mark + 1).trim();
  if (sentence === '' && mark > 0) sentence = line.slice(lastMark(mark - 1) + 1, mark + 1).trim();
  if (sentence === '') return undefined;
  return capStart(sentence, TICKER_LENGTH);
}

/** Answers that are arriving and belong to the running turn, the newest first. */
function* streamingAnswers({ timeline, messages, streaming, tailTurnOrigin }: SessionProjection): Generator<Message> {
  let left = streaming.size;
  for (let at = timeline.length - 1; at >= 0 && left > 0; at--) {
    const id = timeline[at]?.id ?? '';
    if (!streaming.has(id)) continue;
    left--;
    const message = messages.get(id);
    if (message?.role === 'assistant' && (!tailTurnOrigin || message.createdAt >= tailTurnOrigin)) yield message;
  }
}

function tickerOf(projection: SessionProjection): string | undefined {
  for (const { parts } of streamingAnswers(projection)) {
    const thought = parts.findLast(({ kind, text }) => kind === 'thinking' && text !== undefined && /\S/.test(text));
    if (thought !== undefined) return thinkingTicker(thought.text ?? '');
  }
  return undefined;
}

/** Calls by the map that holds them: it stays the same while text streams in, and so does the answer. */
const runningCalls = new WeakMap<SessionProjection['tools'], readonly ToolRecord[]>();

function runningTools({ tools, canonicalView, busy, tailTurnOrigin }: SessionProjection): readonly ToolRecord[] {
  if (canonicalView?.ready === true && !busy) return [];
  const running = runningCalls.get(tools) ?? [...tools.values()].filter(({ status }) => status === 'running');
  runningCalls.set(tools, running);
  return tailTurnOrigin ? running.filter(({ startedAt = 0 }) => startedAt >= tailTurnOrigin) : running;
}

function writingLabel(projection: SessionProjection): string {
  const [message] = streamingAnswers(projection);
  const kind = message?.parts.at(-1)?.kind;
  return kind === 'thinking' ? '正在思考' : kind === 'text' ? '正在生成' : '正在处理';
}

function countText(tokens: number): string {
  if (tokens < 1000) return String(tokens);
  const thousands = tokens / 1000;
  return `${thousands >= 100 ? Math.round(thousands) : (Math.round(thousands * 10) / 10).toFixed(1)}k`;
}

export function deriveTailStatus(projection: SessionProjection, now: number): TailStatus | null {
  const { canonicalView: view, optimistic, messages, busy, compacting, retry, lastUsage, turnStartedAt } = projection;
  if (view?.needsSync === true) return { active: true, label: '正在同步会话…' };
  const isShown = (id: string | undefined) => id !== undefined && messages.has(id);
  const sends = optimistic.filter(isOnItsWay);
  const awaitsConfirmation =
    view?.ready === true && sends.some(({ boundMessageId }) => boundMessageId !== undefined && !isShown(boundMessageId));
  const isSending = awaitsConfirmation || sends.some(({ boundMessageId }) => boundMessageId === undefined);
  const running = runningTools(projection);
  const waiting = new Set([...projection.pendingInteractions.values()].map(({ kind }) => kind));
  if (!busy && !compacting && !isSending && running.length === 0 && waiting.size === 0) return null;

  const label = (): string => {
    if (retry !== null) return `第 ${retry.attempt} 次重试`;
    if (compacting) return '正在压缩上下文';
    if (waiting.has('permission')) return '等待权限';
    if (waiting.has('question')) return '等待回答';
    if (projection.activityIntent !== null) return projection.activityIntent;
    if (running.length > 0)
      return running.reduce((latest, call) => ((call.startedAt ?? 0) > (latest.startedAt ?? 0) ? call : latest)).title || '正在执行工具';
    if (isSending && !busy) return awaitsConfirmation ? '等待发送确认' : '正在发送';
    return writingLabel(projection);
  };
  const queued = busy
    ? sends
        .filter((bubble) => bubble.placed !== true && !isShown(bubble.boundMessageId) && !isQueued(projection, bubble))
        .map(({ text }) => text)
    : [];
  return {
    active: true,
    label: label(),
    ticker: tickerOf(projection),
    queued: queued.length > 0 ? queued : undefined,
    tokens: lastUsage === null ? undefined : `↑${countText(lastUsage.inputTokens)} ↓${countText(lastUsage.outputTokens)}`,
    elapsedMs: turnStartedAt === null ? undefined : Math.max(0, now - turnStartedAt),
    sinceMs: turnStartedAt ?? undefined,
  };
}

export function deriveUsageLine({ stats }: SessionProjection): UsageLine | null {
  if (stats === null) return null;
  const { inputTokens, outputTokens = 0, cost, contextUsed = 0, contextLimit = 0, cacheReadTokens = 0, cacheWriteTokens = 0 } = stats;
  return {
    input: inputTokens,
    output: outputTokens,
    cost,
    ctxPercent: contextLimit > 0 ? Math.round((contextUsed / contextLimit) * 100) : null,
    contextUsed,
    contextLimit,
    cacheRead: cacheReadTokens,
    cacheWrite: cacheWriteTokens,
  };
}
