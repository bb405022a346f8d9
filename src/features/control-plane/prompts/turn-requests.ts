// What the user asks of a session besides prompts: to try its failed turn again, and to let go of messages that wait, or to take
// one back.
import { codedError, isAbort, tellUser } from '../../../../lib/coded-error';
import { fieldsOf } from '../../../../lib/json';
import { makeId } from '../../../../lib/random';
import type { ComputerCalls } from '../clients/computer';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { mapSessionStatus } from '../sessions/model/list-plan';
import { bubbleTarget, dropOptimisticUser, hasArrived } from '../sessions/model/projection/optimistic-user';
import { createLiveProjection } from '../sessions/model/projection/session-projection';
import { isSessionAtWork } from '../sessions/model/state/conversation';
import type { Intents } from './intents';
import { readPromptReply } from './model/prompt-reply';
import { promptTexts } from './texts';

/** The computer takes it for a command of its own. */
const RETRY_COMMAND = '/retry';

type TurnRetry = 'busy' | 'accepted' | 'completed' | 'cancelled' | 'failed';
type Notify = (news: { readonly kind: 'info' | 'error'; readonly text: string }) => void;

export function createTurnRequests(
  core: Core,
  ask: Ask<'computer' | 'outbox' | 'conversations', 'conversations'>,
  { act, settleIntentDirectory, workspaceOf }: Intents,
) {
  const { deps, domains, read, submit } = core;
  const { interaction, sessions } = domains;
  const retrying = new Set<string>();

  const isBusy = (id: string) => {
    const session = sessions.readProjection(id) ?? createLiveProjection();
    const isOnTheWay = session.optimistic.some((bubble) => bubble.failed !== true && !hasArrived(session, bubble));
    return isSessionAtWork(read(), id) || session.busy || isOnTheWay || retrying.has(id);
  };

  /** The session knows it neither as waiting nor as sent. */
  const isWithout = (sessionId: string, messageId: string) => {
    const session = sessions.readProjection(sessionId);
    const isShown = session?.optimistic.some((one) => bubbleTarget(one) === messageId);
    return isShown === false && session?.messages.has(messageId) === false && !session.queueItemIds.has(messageId);
  };

  /** For `write`: null when the session works again, or has done so meanwhile. The line may have fallen silent, so the computer is asked. */
  const lookForWork = (sessionId: string, directory: string) => {
    const newest = () => sessions.readProjection(sessionId)?.timeline.at(-1)?.id;
    const before = newest();
    return async (): Promise<null | undefined> => {
      const statuses = fieldsOf(await ask.computer.read((_, at) => at(directory).listSessionStatuses()));
      if (mapSessionStatus(statuses[sessionId]) === 'running') return null;
      if (!(await ask.conversations.refreshConversation(sessionId))) throw codedError('session_not_read');
      return newest() === before ? undefined : null;
    };
  };

  const retry = (sessionId: string): Promise<TurnRetry> =>
    act(workspaceOf(sessionId), async (intent) => {
      await settleIntentDirectory(intent);
      const { controller, scope, budget, isCurrent } = intent;
      const clientRequestId = makeId(deps.platform.random, 'cr');
      const options = { clientRequestId, signal: controller.signal };
      const acceptance = intent.take(
        await ask.computer.write(
          async (_, at) =>
            readPromptReply(await at(scope.directory).sendPromptRich(sessionId, RETRY_COMMAND, options), clientRequestId) ?? null,
          lookForWork(sessionId, scope.directory),
          budget,
        ),
      );
      if (acceptance !== null) await submit([interaction.acceptedStop(sessionId, acceptance['stopEpisode'], true, isCurrent)]);
      if (acceptance?.status === 'acceptance_unknown') throw tellUser(promptTexts.turnRetryUnknown);
      if (acceptance?.status === 'completed') return 'completed';
      ask.later.conversations.refreshConversation(sessionId);
      return 'accepted';
    });

  return {
    async retryFailedTurn(sessionId: string, notify: Notify): Promise<TurnRetry> {
      if (isBusy(sessionId)) return 'busy';
      retrying.add(sessionId);
      try {
        const result = await retry(sessionId);
        if (result === 'completed') notify({ kind: 'info', text: promptTexts.nothingToRetry });
        return result;
      } catch (error) {
        if (isAbort(error)) return 'cancelled';
        notify({ kind: 'error', text: promptTexts.turnRetryFailed(error) });
        return 'failed';
      } finally {
        retrying.delete(sessionId);
      }
    },

    /** Fails when the computer does not say that it has given the message back. */
    async recallQueuedMessage(sessionId: string, messageId: string): Promise<void> {
      const recall = async (calls: ComputerCalls) => {
        const reply = await calls.deleteQueuedMessage(sessionId, messageId);
        if (!reply) throw codedError('recall_not_confirmed');
        return reply;
      };
      const look = async () => {
        // The line may have told of it by now.
        if (isWithout(sessionId, messageId)) return true;
        if (!(await ask.conversations.refreshConversation(sessionId))) throw codedError('session_not_read');
        return isWithout(sessionId, messageId) || undefined;
      };
      await ask.computer.write<unknown>(recall, look);
      // An older computer says nothing of a message that it has given back.
      const bubble = sessions.readProjection(sessionId)?.optimistic.find((one) => bubbleTarget(one) === messageId);
      if (bubble === undefined) return;
      const { localId } = bubble;
      await submit([sessions.publishSession(sessionId, (known = createLiveProjection()) => dropOptimisticUser(known, localId))]);
      await ask.outbox.release(localId);
    },

    /** Lets the session go on with what waits. */
    async drainQueuedMessages(sessionId: string): Promise<void> {
      await act(workspaceOf(sessionId), async ({ take, budget, scope, isCurrent }) => {
        const look = lookForWork(sessionId, scope.directory);
        const reply = take(await ask.computer.write<unknown>((calls) => calls.drainQueuedMessages(sessionId), look, budget));
        await submit([interaction.acceptedStop(sessionId, fieldsOf(reply)['stopEpisode'], true, isCurrent)]);
      });
    },
  };
}
