// What the toolbar of a conversation shows besides the rows.
import { isOnItsWay, queuedTexts } from '../projection/optimistic-user';
import type { SessionProjection } from '../projection/session-projection';
import type { SubagentRecord } from '../projection/session-records';
import { messageText, truncateOneLine } from '../projection/session-text';
import type { SessionExtras, SubagentSummary } from '../rows/chat-row';
import { changeRoundsOf } from './change-rounds';

const QUEUED_TEXT_LENGTH = 120;

export const createEmptySessionExtras = (): SessionExtras => ({
  queued: [],
  queuedEngine: 0,
  queuedEngineItems: [],
  todos: [],
  subagents: [],
  changes: { rounds: [], additions: 0, deletions: 0 },
});

function summaryOf(record: SubagentRecord): SubagentSummary {
  const { subagentId, nickname, identity, agentName, title, task, status, currentTool, currentToolDetail, lastText } = record;
  const { startedAt, durationMs, toolCount, tokens, contextTokens } = record;
  return {
    subagentId,
    nickname: nickname || identity || agentName || title || subagentId,
    identity: identity || undefined,
    agentName,
    task,
    status,
    currentTool: currentTool || undefined,
    currentToolDetail: currentToolDetail || undefined,
    lastText: lastText || undefined,
    startedAt,
    durationMs,
    toolCount,
    tokens,
    contextTokens,
  };
}

/** The engine's queue: messages that it already shows first, then the places of those that it does not. */
function queuedItems(projection: SessionProjection): SessionExtras['queuedEngineItems'] {
  const shown = [...projection.messages.values()].filter(({ role, queued }) => role === 'user' && queued === true);
  return [
    ...shown
      .sort((a, b) => a.createdAt - b.createdAt)
      .map((message) => ({ id: message.id, text: truncateOneLine(messageText(message), QUEUED_TEXT_LENGTH) || '排队中' })),
    ...queuedTexts(projection),
  ];
}

/** What the last derivation saw and made. */
interface DerivedExtras {
  readonly projection: SessionProjection;
  readonly extras: SessionExtras;
}

function changesOf(projection: SessionProjection, last: DerivedExtras | undefined): SessionExtras['changes'] {
  const isSame = (['timeline', 'messages', 'tools', 'earlierChanges'] as const).every(
    (part) => last?.projection[part] === projection[part],
  );
  if (last !== undefined && isSame) return last.extras.changes;
  const rounds = changeRoundsOf(projection);
  return {
    rounds,
    additions: rounds.reduce((sum, round) => sum + round.additions, 0),
    deletions: rounds.reduce((sum, round) => sum + round.deletions, 0),
  };
}

export function deriveSessionExtras(projection: SessionProjection, last?: DerivedExtras): SessionExtras {
  const { busy, optimistic, queue, todos, subagents } = projection;
  const waiting = busy ? optimistic.filter((bubble) => isOnItsWay(bubble) && bubble.boundMessageId === undefined) : [];
  return {
    queued: waiting.map(({ text }) => text),
    queuedEngine: queue.steering + queue.followUp,
    queuedEngineItems: queuedItems(projection),
    todos: todos ?? [],
    subagents: [...subagents.values()].sort((a, b) => (b.startedAt ?? 0) - (a.startedAt ?? 0)).map(summaryOf),
    changes: changesOf(projection, last),
  };
}
