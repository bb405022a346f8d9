// The file changes of a session, grouped by the user message that led to them.
import type { SessionProjection } from '../projection/session-projection';
import type { FileChange, Message } from '../projection/session-records';
import { messageText, truncateOneLine } from '../projection/session-text';
import type { ChangeRound } from '../rows/chat-row';

const PREVIEW_LENGTH = 60;

export function collectChangeRounds({ timeline, messages, tools }: SessionProjection): readonly ChangeRound[] {
  const rounds: { readonly key: string; readonly preview: string; readonly files: FileChange[] }[] = [];
  let asked: Message | undefined;
  for (const { id } of timeline) {
    const message = messages.get(id);
    if (message?.role === 'user') {
      asked = message;
      continue;
    }
    const files: FileChange[] = [];
    for (const { kind, toolCallId } of message?.parts ?? []) {
      const changes = kind === 'tool' && toolCallId !== undefined ? tools.get(toolCallId)?.fileChanges : undefined;
      if (changes !== undefined) files.push(...changes);
    }
    if (files.length === 0) continue;
    const key = asked?.id ?? 'pre';
    const last = rounds.at(-1);
    if (last?.key === key) last.files.push(...files);
    else rounds.push({ key, preview: asked === undefined ? '' : truncateOneLine(messageText(asked), PREVIEW_LENGTH), files });
  }
  return rounds.map((round) => ({
    ...round,
    additions: round.files.reduce((sum, { additions }) => sum + additions, 0),
    deletions: round.files.reduce((sum, { deletions }) => sum + deletions, 0),
  }));
}
