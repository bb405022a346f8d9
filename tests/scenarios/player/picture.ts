// A conversation in plain text, one line for each row.
import type { SessionProjection } from '../../../src/features/control-plane/sessions/model/projection/session-projection';
import { truncateOneLine } from '../../../src/features/control-plane/sessions/model/projection/session-text';
import type { ChatRow, TailStatus, UsageLine } from '../../../src/features/control-plane/sessions/model/rows/chat-row';

/**
 * Tool groups, spawned tasks and subagents share these marks, so each status that such a row can
 * have needs an entry here, or textOfRow does not compile.
 */
const marks = { running: '…', done: '✓', error: '✗', aborted: '■' } as const;

/**
 * There is no default case: with strict checks, the declared string result makes a new row kind a
 * type error until it gets its own line here.
 */
export function textOfRow(row: ChatRow): string {
  switch (row.kind) {
    case 'user':
      return row.parts.map((part) => (part.type === 'text' ? part.text : `[${part.type}]`)).join(' ');
    case 'assistant':
      return row.text + (row.streaming ? '▌' : '');
    case 'tool-group':
      return row.items.map(({ status, title }) => `${marks[status]} ${title}`).join(' · ');
    case 'image-group':
      return row.images.map(({ name }) => name).join(', ');
    case 'question':
      // The preview wins over the outcome; with neither, the arrow stands with nothing after it.
      return `${row.question} → ${row.answerPreview ?? row.outcome ?? ''}`;
    case 'todo':
      return row.delta ?? '';
    case 'task-spawn':
      return `${marks[row.status]} ${row.title}`;
    case 'subagent':
      return `${marks[row.status]} ${row.nickname}：${row.task} ${row.summary ?? row.lastText ?? ''}`;
    case 'compact':
      return `${row.fromTokens} → ${row.toTokens}`;
    case 'compaction-summary':
      return row.summary;
    case 'job':
      return row.segments.map(({ text }) => text).join(' ');
    case 'permission':
      return `${row.tool}: ${row.decision}`;
    case 'held':
      return `${row.text} (${row.queue ?? 'waiting'})`;
    case 'image':
      return row.name ?? row.uri;
    case 'notice':
    case 'error':
    case 'fallback':
      return row.text;
  }
}

/**
 * The longest kind, compaction-summary, has exactly 18 characters, so all texts start in the same
 * column. A longer kind would push its text to the right.
 */
export const lineOfRow = (row: ChatRow) => `${row.kind.padEnd(18)} ${truncateOneLine(textOfRow(row), 100)}`;

export function lineOfStatus(status: TailStatus | null): string {
  if (status === null) return 'idle';
  const { label, ticker, queued = [], tokens, elapsedMs } = status;
  const parts = [label, ticker, tokens, queued.length > 0 ? `waiting: ${queued.join(', ')}` : undefined];
  // The filter drops absent parts and empty strings alike. The time is compared with undefined, so
  // 0 ms still shows as “0.0 s”, and 1500 ms as “1.5 s”.
  return [...parts, elapsedMs === undefined ? undefined : `${(elapsedMs / 1000).toFixed(1)} s`].filter(Boolean).join(' · ');
}

export function lineOfUsage(usage: UsageLine | null): string {
  return usage === null ? 'unknown' : `${usage.input} in, ${usage.output} out, ${usage.ctxPercent ?? '?'} % of the context`;
}

export function lineOfProjection({ messages, streaming, tools, queue, optimistic, busy, canonicalView }: SessionProjection): string {
  const running = [...tools.values()].filter(({ status }) => status === 'running').length;
  const parts = [
    busy ? 'busy' : 'idle',
    `${messages.size} messages (${streaming.size} streaming)`,
    `${tools.size} tools (${running} running)`,
    `queue ${queue.steering}+${queue.followUp}`,
    `${optimistic.length} being sent`,
  ];
  // The revision becomes text before the filter runs, so revision 0 is kept; only a session
  // without a view loses this part.
  return [...parts, canonicalView === undefined ? undefined : `revision ${canonicalView.revision}`].filter(Boolean).join(', ');
}
