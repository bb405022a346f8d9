// The few words that a conversation's row shows of its last message.
import { capText } from '../../../../../../lib/cut-text';
import { bubbleTarget, hasArrived } from '../projection/optimistic-user';
import { readList, readMessage } from '../projection/read-records';
import type { SessionProjection } from '../projection/session-projection';
import { messageText } from '../projection/session-text';

export interface PreviewCandidate {
  readonly text: string;
  readonly ts: number;
}

/** How far apart a prompt and the message that it became may lie. */
const SAME_PROMPT_MS = 600_000;

/** What the messages of a page say, and the prompts of this phone that are on their way into the session, the latest last. */
export function collectPreviewCandidates(page: { readonly messages?: unknown }, session?: SessionProjection): readonly PreviewCandidate[] {
  const messages = readList(page.messages, readMessage).map((message) => ({ message, text: messageText(message).trim() }));
  const said = messages.flatMap(({ message: { role, createdAt }, text }) =>
    text === '' && role !== 'assistant' ? [] : { text: text || '正在思考...', ts: createdAt },
  );
  const onTheWay = session?.optimistic.filter((bubble) => !hasArrived(session, bubble)) ?? [];
  const sending = onTheWay.flatMap((bubble) => {
    const { ts } = bubble;
    const text = bubble.text.trim();
    const isThere = messages.some(
      ({ message: { id, role, createdAt }, text: own }) =>
        id === bubbleTarget(bubble) || (role === 'user' && own === text && Math.abs(createdAt - ts) < SAME_PROMPT_MS),
    );
    return text === '' || isThere ? [] : { text, ts };
  });
  return [...said, ...sending].sort((a, b) => a.ts - b.ts);
}

/** Far more than a row shows. The whole list is saved with every change, and must not hold a book. */
const LONGEST_PREVIEW = 1000;

export const deriveConversationPreview = (candidates: readonly PreviewCandidate[], fallback: string) =>
  capText(candidates.findLast(({ text }) => text !== '')?.text ?? fallback, LONGEST_PREVIEW);
