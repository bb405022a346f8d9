// Gives the computer one answer to what a session asks: a single write. What was answered leaves the screen at once, and only the
// computer brings it back.
import { codedError, isAbort, messageOf } from '../../../../lib/coded-error';
import { fieldsOf } from '../../../../lib/json';
import { lastingRead } from '../../../../lib/lasting-read';
import { entryOf } from '../../../../lib/records';
import { requireCommitted } from '../../../../lib/transition';
import { isWithoutEffect } from '../../../../lib/write-or-find';
import type { ComputerCalls } from '../clients/computer';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { takeAsked } from '../sessions/model/list-plan';
import { isSessionAtWork } from '../sessions/model/state/conversation';
import type { Intents, OnFailure } from './intents';
import type { InteractionChange } from './model/interaction-state';
import { withoutRequest } from './model/pending-request';
import { answerTexts } from './texts';

export interface Answer {
  readonly sessionId: string;
  readonly requestId: string;
  readonly what: keyof typeof answerTexts;
  readonly send: (calls: ComputerCalls) => Promise<unknown>;
  readonly onFailure?: OnFailure | undefined;
}

/** Takes what was asked off the screen. */
const withoutAsked =
  ({ sessionId, requestId, what }: Answer): InteractionChange =>
  ({ pendingPermissionsByConversation: permissions, pendingQuestionsByConversation: questions }) =>
    what === 'permission'
      ? { pendingPermissionsByConversation: withoutRequest(permissions, sessionId, requestId) }
      : { pendingQuestionsByConversation: withoutRequest(questions, sessionId, requestId) };

/** After a read that failed. */
const AGAIN_MS = 3000;

/** Its result tells whether the computer has the answer. */
export function createGiveAnswer(core: Core, ask: Ask<'link' | 'computer', 'conversations'>, { act, tellFailure, workspaceOf }: Intents) {
  const { clock, domains, log, read, submit } = core;
  const { interaction } = domains;

  /** What the computer still asks comes back. Answers whether it could be read by now. */
  const showOpen = async (sessionId: string, triesLeft = 5): Promise<boolean> => {
    const reading = act(workspaceOf(sessionId), async ({ controller, isCurrent, scope }) => {
      const [permissions, questions] = await lastingRead(
        () =>
          ask.computer.read((_, at) => {
            const calls = at(scope.directory);
            return Promise.all([calls.listPendingPermissions(), calls.listPendingQuestions()]);
          }),
        () => controller.signal.aborted,
      );
      const now = clock.wall();
      const isAnswered = (id: string) => interaction.isQuestionGuarded(id, now);
      await submit([interaction.update(takeAsked(new Set([sessionId]), { permissions, questions }, isAnswered), isCurrent)]);
    });
    try {
      await reading;
      return true;
    } catch (error) {
      if (isAbort(error)) return false;
      log('ask', `待答问题未能读取: ${messageOf(error)}`, false);
      if (triesLeft > 1) ask.link.scheduleOwned(() => void showOpen(sessionId, triesLeft - 1), AGAIN_MS);
      return false;
    }
  };

  const isOpen = ({ sessionId, requestId }: Pick<Answer, 'sessionId' | 'requestId'>) => {
    const { pendingPermissionsByConversation: permissions, pendingQuestionsByConversation: questions } = read();
    const open = [...(entryOf(permissions, sessionId) ?? []), ...(entryOf(questions, sessionId) ?? [])];
    return open.some(({ id }) => id === requestId);
  };

  return async function give(answer: Answer): Promise<boolean> {
    const { sessionId, requestId, what, send, onFailure } = answer;
    const texts = answerTexts[what];
    const name = requestId.slice(0, 12);
    try {
      return await act(workspaceOf(sessionId), async ({ budget, scope, isCurrent, take }) => {
        requireCommitted(await submit([interaction.update(withoutAsked(answer), isCurrent)]), 'intent_scope_cancelled');
        const since = clock.monotonic();
        /** Whether it is settled: by this answer, whose reply was late or lost, or by a faster one. Else it shows again. */
        const isSettled = async () => {
          if (!(await showOpen(sessionId))) throw codedError('open_requests_unread');
          return !isOpen(answer);
        };
        const look = async () => {
          interaction.forgetAnswered(requestId);
          return (await isSettled()) || undefined;
        };
        try {
          take(await ask.computer.write<unknown>((_, at) => send(at(scope.directory)), look, budget));
          log('ask', `${texts.name}成功 id=${name} rtt=${Math.round(clock.monotonic() - since)}ms via ${read().transportMode}`, true);
          ask.later.conversations.refreshConversation(sessionId);
          return true;
        } catch (error) {
          take(undefined);
          log('ask', `${texts.name}失败 id=${name}: ${messageOf(error)}`, false);
          const isGone = fieldsOf(error)['status'] === 404;
          if (!isGone) interaction.forgetAnswered(requestId);
          // After any other failure somebody has looked.
          const wasAnswered = isWithoutEffect(error) && (await isSettled().catch(() => false));
          take(undefined);
          // The session goes on with the answer of a faster device.
          if (wasAnswered && (!isGone || isSessionAtWork(read(), sessionId))) {
            ask.later.conversations.refreshConversation(sessionId);
            return true;
          }
          const text = isGone ? texts.gone : texts.failed(error);
          await tellFailure('interaction', text, isCurrent, onFailure);
          return false;
        }
      });
    } catch (error) {
      if (isAbort(error)) return false;
      throw error;
    }
  };
}
