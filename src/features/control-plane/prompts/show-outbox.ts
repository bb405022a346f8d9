// When a session is opened, the prompts that did not get through show again, each with what is known of it.
import { isAbort } from '../../../../lib/coded-error';
import { canonicalUserMessageId } from '../../../../lib/sha256';
import { outboxScopeKey } from '../core/owner-keys';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { bindOptimisticUser, markOptimisticFailed, markOptimisticUnconfirmed } from '../sessions/model/projection/optimistic-user';
import type { SessionProjection } from '../sessions/model/projection/session-projection';
import { bubbleFor, createBubbles } from './bubbles';
import type { IntentCapture } from './intent-scope';
import type { Intents } from './intents';
import type { OutboxEntry } from './model/outbox-entry';
import { promptState } from './model/prompt-life';
import { promptTexts } from './texts';
import { watchArrivals } from './watch-arrivals';

export function createShowOutbox(core: Core, ask: Ask<'outbox'>, { act, currentScope, workspaceOf }: Intents) {
  const { domains, submit } = core;
  const bubbles = createBubbles(core);

  const showAgain = (session: SessionProjection, prompt: OutboxEntry): SessionProjection => {
    const { sessionId, clientRequestId: id, ack, answeredBy } = prompt;
    const shown = bubbleFor(prompt)(session);
    const state = promptState(prompt, { trace: ask.outbox.traceOf(sessionId, id), run: domains.mobileSync.cursor()?.boot ?? undefined });
    if (state === 'unclear') return markOptimisticUnconfirmed(shown, id);
    if (state === 'open') return markOptimisticFailed(shown, id);
    return bindOptimisticUser(shown, id, ack?.messageId ?? canonicalUserMessageId(sessionId, id), answeredBy);
  };

  const isOwn = ({ scope }: OutboxEntry) => scope !== undefined && outboxScopeKey(scope) === outboxScopeKey(currentScope(scope.directory));

  /** Lets go of what is in the session by now, and answers the rest. */
  const releaseSettled = async (sessionId: string, { take }: IntentCapture) => {
    const saved = take(await ask.outbox.entries()).filter((prompt) => prompt.sessionId === sessionId && isOwn(prompt));
    const isSettled = ({ clientRequestId }: OutboxEntry) => ask.outbox.traceOf(sessionId, clientRequestId) === 'settled';
    for (const { clientRequestId } of saved.filter(isSettled)) take(await ask.outbox.release(clientRequestId));
    return saved.filter((prompt) => !isSettled(prompt));
  };
  const settleRead = (sessionId: string) => {
    act(workspaceOf(sessionId), (intent) => releaseSettled(sessionId, intent)).catch(() => undefined);
  };
  watchArrivals(core, settleRead);

  return {
    async reinjectOutbox(sessionId: string): Promise<void> {
      try {
        await act(workspaceOf(sessionId), async (intent) => {
          const open = await releaseSettled(sessionId, intent);
          if (open.length === 0) return;
          for (const prompt of open) await ask.outbox.leaveComposer(prompt);
          const showMissing = (session: SessionProjection) => {
            const shown = new Set(session.optimistic.map(({ localId }) => localId));
            return open.filter(({ clientRequestId }) => !shown.has(clientRequestId)).reduce(showAgain, session);
          };
          await bubbles.applyOptimistic(sessionId, showMissing, intent.isCurrent);
        });
      } catch (error) {
        if (!isAbort(error)) await submit([domains.ui.notice('prompt', promptTexts.outboxUnreadable)]);
      }
    },

    /** The user has it read once more. */
    async mendOutbox(): Promise<void> {
      try {
        await ask.outbox.mend();
        await submit([domains.ui.takeBack('prompt'), domains.prompt.dismissFailed()]);
      } catch {
        await submit([domains.ui.notice('prompt', promptTexts.outboxUnreadable)]);
      }
    },
  };
}
