// What the user has sent. A request is taken once, however often it arrives: it is in the session, or waits there for its turn.
import { canonicalUserMessageId } from '../../../lib/sha256';
import type { MobilePart, RequestReceipt } from '../../../shared/agent-contract/mobile-sync/view';
import type { PromptAcceptance } from '../../../shared/agent-contract/prompt-acceptance';
import { queueFacts } from '../sessions/session';
import type { SessionBook } from '../sessions/session-book';

export interface Prompt {
  readonly text: string;
  readonly clientRequestId?: string;
  /** "steer" reaches a running turn at its next step; anything else waits for its end. */
  readonly queue?: string;
  readonly parts?: readonly MobilePart[];
}

interface InboxOptions {
  readonly book: SessionBook;
  readonly makeId: (prefix: string) => string;
}

const OPEN: readonly RequestReceipt['state'][] = ['queued', 'lost'];

export function createInbox({ book, makeId }: InboxOptions) {
  /** By the ids of their messages. */
  const waiting = new Map<string, Prompt>();

  const receiptOf = (messageId: string, { clientRequestId }: Prompt, state: RequestReceipt['state']): RequestReceipt => ({
    state,
    messageId,
    ...(clientRequestId === undefined ? {} : { clientRequestId }),
    ...(state === 'admitted' ? { execution: 'confirmed' } : {}),
  });

  const admit = (sessionId: string, messageId: string, prompt: Prompt) => {
    const pen = book.pen(sessionId);
    const { queue, busy, turnStartedAt } = pen.read();
    const text = { id: 'p_0', kind: 'text', text: prompt.text };
    waiting.delete(messageId);
    pen.addMessage({ id: messageId, sessionId, role: 'user', createdAt: pen.now(), parts: [text, ...(prompt.parts ?? [])] }, false, {
      queue: queue.filter((entry) => entry.messageId !== messageId),
      receipts: { [messageId]: receiptOf(messageId, prompt, 'admitted') },
      busy: true,
      turnStartedAt: busy ? turnStartedAt : pen.now(),
    });
    if (!queue.some((entry) => entry.messageId === messageId)) return;
    const { steering, followUp } = queueFacts(pen.read());
    pen.note({}, { type: 'queue.updated', only: 'messages', data: { steering, followUp, dispatchedMessageId: messageId } });
  };

  return {
    admit,
    receiptOf,
    idOf: (sessionId: string, { clientRequestId }: Prompt) =>
      clientRequestId === undefined ? makeId('u') : canonicalUserMessageId(sessionId, clientRequestId),

    /** Whether it has come before and does not wait any more. */
    isDone(sessionId: string, messageId: string): boolean {
      const session = book.get(sessionId);
      const state = session?.receipts[messageId]?.state;
      // A lost one was never done: whoever sends it again means it.
      return state === undefined ? session?.items.some(({ message }) => message.id === messageId) === true : !OPEN.includes(state);
    },

    /** Puts a prompt at the end of the queue, once. */
    queue(sessionId: string, messageId: string, prompt: Prompt): PromptAcceptance {
      const pen = book.pen(sessionId);
      if (!pen.read().queue.some((entry) => entry.messageId === messageId)) {
        const entry = { messageId, text: prompt.text, timestamp: pen.now(), queue: prompt.queue ?? 'followUp' };
        waiting.set(messageId, prompt);
        pen.change({ queue: [...pen.read().queue, entry], receipts: { [messageId]: receiptOf(messageId, prompt, 'queued') } });
      }
      const { queue } = pen.read();
      const position = queue.findIndex((entry) => entry.messageId === messageId);
      return { messageId, status: 'queued', execution: 'unconfirmed', queued: true, position, queueDepth: queue.length };
    },

    /** Lets the first waiting prompt into the session. */
    next(sessionId: string, only?: string): Prompt | undefined {
      const entry = book.get(sessionId)?.queue.find(({ messageId, queue }) => waiting.has(messageId) && (only ?? queue) === queue);
      const prompt = waiting.get(entry?.messageId ?? '');
      if (entry !== undefined && prompt !== undefined) admit(sessionId, entry.messageId, prompt);
      return prompt;
    },

    /** Takes a waiting prompt back. */
    recall(sessionId: string, messageId: string): boolean {
      const pen = book.pen(sessionId);
      const { queue, receipts } = pen.read();
      if (!queue.some((entry) => entry.messageId === messageId)) return false;
      waiting.delete(messageId);
      pen.change({
        queue: queue.filter((entry) => entry.messageId !== messageId),
        receipts: { [messageId]: { ...receipts[messageId], state: 'removed' } },
      });
      return true;
    },

    /** The program ends: nobody will take what waits. */
    lose(sessionId: string) {
      const pen = book.pen(sessionId);
      const { queue, receipts } = pen.read();
      if (queue.length === 0) return;
      for (const { messageId } of queue) waiting.delete(messageId);
      const lost = queue.map(({ messageId }) => [messageId, { ...receipts[messageId], state: 'lost' as const }] as const);
      pen.change({ queue: [], receipts: Object.fromEntries(lost) });
    },
  };
}
