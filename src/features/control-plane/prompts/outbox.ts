// The prompts that the computer has not confirmed: saved first, released last.
import { messageOf } from '../../../../lib/coded-error';
import { canonicalUserMessageId } from '../../../../lib/sha256';
import type { PromptAcceptance } from '../../../../shared/agent-contract/prompt-acceptance';
import type { OutboxScope } from '../core/owner-keys';
import type { Core } from '../runtime/core';
import { requestIsConfirmed } from '../sessions/model/projection/canonical-view';
import type { DraftHandoff } from './model/draft-handoff';
import type { OutboxEntry } from './model/outbox-entry';

interface Outbox {
  entries(): Promise<readonly OutboxEntry[]>;
  find(clientRequestId: string): Promise<OutboxEntry | undefined>;
  /** Saves a prompt and only then uses up the draft that it came from. Again, it changes nothing. */
  keep(entry: OutboxEntry, draft?: DraftHandoff): Promise<void>;
  /** Gives a first message the session that was made for it. */
  bind(clientRequestId: string, sessionId: string, scope: OutboxScope, signal: AbortSignal): Promise<OutboxEntry>;
  /** Remembers what the computer has said of a prompt. */
  acknowledge(clientRequestId: string, acceptance: PromptAcceptance, signal: AbortSignal): Promise<void>;
  /** Whether the session's view shows that the computer has the prompt. */
  isConfirmed(sessionId: string, clientRequestId: string): boolean;
  /** Nobody needs it any more: the computer has it, or the user has taken it back. Settles an unconfirmed first message too. */
  release(clientRequestId: string): Promise<void>;
}

export function createOutbox({ deps: { storage, drafts }, domains, read, submit, log }: Core): Outbox {
  const find = async (id: string) => (await storage.loadOutbox()).find(({ clientRequestId }) => clientRequestId === id);

  return {
    entries: storage.loadOutbox,
    find,
    async keep(entry, draft) {
      await storage.saveOutboxEntry(entry);
      if (draft !== undefined) await drafts.consumeDraftHandoff(draft, entry.clientRequestId);
    },
    bind: storage.bindOutboxCreatedSession,
    async acknowledge(id, acceptance, signal) {
      try {
        await storage.recordOutboxAcknowledgement(id, acceptance, signal);
      } catch (error) {
        // The event that confirms a prompt may come before the reply.
        if (messageOf(error) !== 'outbox_intent_missing') throw error;
      }
    },
    isConfirmed: (sessionId, id) =>
      requestIsConfirmed(domains.sessions.readProjection(sessionId)?.canonicalView, canonicalUserMessageId(sessionId, id), id),

    async release(id) {
      const entry = await find(id);
      if (entry !== undefined) await storage.removeOutboxEntry(id);
      // Only now: whoever finds the message unclear from here on finds it released, too.
      const { pendingFirstMessage: first, notice } = read();
      const sessionId = first?.sessionId ?? entry?.sessionId ?? '';
      if (first?.status === 'unconfirmed' && first.clientRequestId === id && sessionId !== '')
        await submit([domains.prompt.ready(id, first.scope, sessionId)]);
      if (notice?.source === 'prompt') await submit([domains.ui.takeBack('prompt')]);
      const { ownerKey, attachments = [] } = entry?.composer ?? {};
      if (ownerKey === undefined || attachments.every(({ localRef }) => localRef === undefined)) return;
      // What stays behind is found by the next start.
      await drafts.releaseOutboxAttachmentBytes(ownerKey, id).catch(() => {
        log('probe', '附件副本待下次启动清理', false);
      });
    },
  };
}
