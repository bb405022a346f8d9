// How a prompt shows while it is on its way: as a bubble in its session, and in the session's row of the list.
import { canonicalUserMessageId } from '../../../../lib/sha256';
import { type Command, requireCommitted } from '../../../../lib/transition';
import { isInReach } from '../connection/model/how-connected';
import type { Guard } from '../core/state-domain';
import type { Core } from '../runtime/core';
import { newestPages } from '../sessions/model/projection/newest-pages';
import { addOptimisticUser, dropOptimisticUser } from '../sessions/model/projection/optimistic-user';
import { createLiveProjection, type SessionProjection } from '../sessions/model/projection/session-projection';
import { type Conversation, sortConversations } from '../sessions/model/state/conversation';
import type { DraftHandoff } from './model/draft-handoff';
import type { OutboxComposerMetadata } from './model/outbox-composer';
import type { OutboxEntry } from './model/outbox-entry';
import { partsOnTheWay } from './model/parts-on-the-way';
import { promptTexts } from './texts';

type Prompt = Pick<OutboxEntry, 'sessionId' | 'clientRequestId' | 'text' | 'ts'>;
/** Where the names of its files stand. */
type WithFiles = Pick<DraftHandoff | OutboxComposerMetadata, 'attachments'>;
type Change = (session: SessionProjection) => SessionProjection;

/** Shows the prompt as a bubble, in place of the one that it may have already. */
export function bubbleFor(prompt: Prompt & Pick<OutboxEntry, 'composer'>, from: WithFiles | undefined = prompt.composer): Change {
  const { sessionId, clientRequestId, text, ts } = prompt;
  const files = from?.attachments ?? [];
  const expectedMessageId = canonicalUserMessageId(sessionId, clientRequestId);
  const bubble = {
    localId: clientRequestId,
    text: text || promptTexts.attachment,
    ts,
    expectedMessageId,
    ...(files.length > 0 && { parts: partsOnTheWay(text, files) }),
  };
  return (session) => addOptimisticUser(dropOptimisticUser(session, clientRequestId), bubble);
}

export function createBubbles({ computerNow, domains, read, submit }: Pick<Core, 'computerNow' | 'domains' | 'read' | 'submit'>) {
  const { sessions, conversations } = domains;

  const applyOptimistic = async (sessionId: string, derive: Change, guard: Guard, ...others: readonly Command[]) => {
    const session = sessions.publishSession(sessionId, (known) => derive(known ?? createLiveProjection()), {}, guard);
    requireCommitted(await submit([session, ...others]), 'intent_scope_cancelled');
  };

  const patchRow = (sessionId: string, patch: (row: Conversation) => Conversation, guard: Guard) =>
    conversations.update(
      (own, { pinnedSessionIds }) => ({
        conversations: sortConversations(
          own.conversations.map((row) => (row.id === sessionId ? patch(row) : row)),
          pinnedSessionIds,
        ),
      }),
      guard,
    );

  return {
    applyOptimistic,

    publishQueuedConversation(prompt: OutboxEntry, guard: Guard, from?: WithFiles): Promise<void> {
      const { sessionId, text } = prompt;
      const sent = { status: 'queued', preview: text || promptTexts.attachment, updatedAt: new Date(computerNow()).toISOString() } as const;
      const withPrompt = bubbleFor(prompt, from);
      return applyOptimistic(
        sessionId,
        // Whoever sends stands at the newest end, and can have what is older again.
        (session) => withPrompt(isInReach(read()) ? newestPages(session) : session),
        guard,
        patchRow(sessionId, (row) => ({ ...row, ...sent }), guard),
      );
    },

    /** The computer has not got the prompt: its session does what it did before. */
    giveUp(sessionId: string, derive: Change, guard: Guard): Promise<void> {
      const status = sessions.readProjection(sessionId)?.busy === true ? 'running' : 'idle';
      const restore = (row: Conversation): Conversation => (row.status === 'queued' ? { ...row, status } : row);
      return applyOptimistic(sessionId, derive, guard, patchRow(sessionId, restore, guard));
    },
  };
}
