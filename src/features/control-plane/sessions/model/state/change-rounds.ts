// The file changes of a session, grouped by the user message that led to them.
import type { SessionProjection } from '../projection/session-projection';
import type { FileChange, Message } from '../projection/session-records';
import { messageText, truncateOneLine } from '../projection/session-text';
import type { ChangeRound } from '../rows/chat-row';

const PREVIEW_LENGTH = 60;
/** The message that led to them lies further back. */
const UNASKED = 'pre';

const withSums = (round: Pick<ChangeRound, 'key' | 'preview' | 'files'>): ChangeRound => ({
  ...round,
  additions: round.files.reduce((sum, { additions }) => sum + additions, 0),
  deletions: round.files.reduce((sum, { deletions }) => sum + deletions, 0),
});

function collectChangeRounds({ timeline, messages, tools }: SessionProjection): readonly ChangeRound[] {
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
    const key = asked?.id ?? UNASKED;
    const last = rounds.at(-1);
    if (last?.key === key) last.files.push(...files);
    else rounds.push({ key, preview: asked === undefined ? '' : truncateOneLine(messageText(asked), PREVIEW_LENGTH), files });
  }
  return rounds.map(withSums);
}

/** With those of messages that the phone holds no more. Where such messages were read again, they tell of theirs themselves. */
export function changeRoundsOf(projection: SessionProjection): readonly ChangeRound[] {
  const { earlierChanges = [], messages, historyCursor } = projection;
  const rounds = collectChangeRounds(projection);
  const earlier = earlierChanges.filter(({ key }) => historyCursor !== null && !messages.has(key));
  const [last, [first, ...rest]] = [earlier.at(-1), rounds];
  if (last === undefined || first?.key !== UNASKED) return [...earlier, ...rounds];
  // A turn of which the phone holds the end only.
  const isKnown = earlier.length < earlierChanges.length;
  return [...earlier.slice(0, -1), isKnown ? last : withSums({ ...last, files: [...last.files, ...first.files] }), ...rest];
}
