// When a session is opened, the prompts that did not get through show again, each with what is known of it.
import { isAbort } from '../../../../lib/coded-error';
import { outboxScopeKey } from '../core/owner-keys';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { bindOptimisticUser, markOptimisticFailed, markOptimisticUnconfirmed } from '../sessions/model/projection/optimistic-user';
import type { SessionProjection } from '../sessions/model/projection/session-projection';
import { bubbleFor, createBubbles } from './bubbles';
import type { Intents } from './intents';
import { outboxDeliveryState } from './model/delivery-state';
import type { OutboxEntry } from './model/outbox-entry';
import { promptTexts } from './texts';

/** A first message without an answer may have arrived with its session. */
function showAgain(session: SessionProjection, prompt: OutboxEntry): SessionProjection {
  const { clientRequestId: id, ack, creationArgs } = prompt;
  const shown = bubbleFor(prompt)(session);
  const pendingStatus = ack === undefined && creationArgs !== undefined ? 'unconfirmed' : undefined;
  const state = outboxDeliveryState({ ack, pendingStatus });
  if (state === 'unknown') return markOptimisticUnconfirmed(shown, id);
  return state === 'delivered' ? bindOptimisticUser(shown, id, ack?.messageId) : markOptimisticFailed(shown, id);
}

export function createShowOutbox(core: Core, ask: Ask<'outbox'>, { act, currentScope, workspaceOf }: Intents) {
  const { domains, submit } = core;
  const bubbles = createBubbles(core);

  const isOwn = ({ scope }: OutboxEntry) => scope !== undefined && outboxScopeKey(scope) === outboxScopeKey(currentScope(scope.directory));

  return {
    async reinjectOutbox(sessionId: string): Promise<void> {
      try {
        await act(workspaceOf(sessionId), async (intent) => {
          const saved = intent.take(await ask.outbox.entries()).filter((prompt) => prompt.sessionId === sessionId && isOwn(prompt));
          const isConfirmed = ({ clientRequestId }: OutboxEntry) => ask.outbox.isConfirmed(sessionId, clientRequestId);
          for (const { clientRequestId } of saved.filter(isConfirmed)) intent.take(await ask.outbox.release(clientRequestId));
          const open = saved.filter((prompt) => !isConfirmed(prompt));
          if (open.length === 0) return;
          const showMissing = (session: SessionProjection) => {
            const shown = new Set(session.optimistic.map(({ localId }) => localId));
            return open.filter(({ clientRequestId }) => !shown.has(clientRequestId)).reduce(showAgain, session);
          };
          await bubbles.change(sessionId, showMissing, intent.isCurrent);
        });
      } catch (error) {
        if (!isAbort(error)) await submit([domains.ui.notice('prompt', promptTexts.outboxUnreadable)]);
      }
    },
  };
}
