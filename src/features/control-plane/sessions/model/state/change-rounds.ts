// The file changes of a session, grouped by the user message that led to them.
import type { ChangeRound } from '../rows/chat-row';
import type { SessionProjection } from '../projection/session-projection';
import type { FileChange } from '../projection/session-records';
import { messageText, truncateOneLine } from '../projection/session-text';

const PREVIEW_LENGTH = 60;

export function collectChangeRounds({ timeline, messages, tools }: SessionProjection): readonly ChangeRound[] {
  const rounds: { key: string; preview: string; files: FileChange[] }[] = [];
  for (const { id } of timeline) {
    const message = messages.get(id);
    if (message?.role === 'user') {
      rounds.push({ key: id, preview: truncateOneLine(messageText(message), PREVIEW_LENGTH), files: [] });
      continue;
    }
    const files = (message?.parts ?? []).flatMap(({ kind, toolCallId }) =>
      kind === 'tool' && toolCallId !== undefined ? (tools.get(toolCallId)?.fileChanges ?? []) : [],
    );
    if (files.length === 0) continue;
    if (rounds.length === 0) rounds.push({ key: 'pre', preview: '', files: [] });
    rounds.at(-1)?.files.push(...files);
  }
  return rounds
    .filter(({ files }) => files.length > 0)
    .map((round) => ({
      ...round,
      additions: round.files.reduce((sum, { additions }) => sum + additions, 0),
      deletions: round.files.reduce((sum, { deletions }) => sum + deletions, 0),
    }));
}
