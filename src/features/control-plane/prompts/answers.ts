// Answers what running sessions ask of the user: one write each, never repeated. What was answered leaves the screen at once, and
// only the computer brings it back.
import { codedError, isAbort, messageOf } from '../../../../lib/coded-error';
import { fieldsOf } from '../../../../lib/json';
import { lastingRead } from '../../../../lib/lasting-read';
import { entryOf, withEntry } from '../../../../lib/records';
import { requireCommitted } from '../../../../lib/transition';
import { isRefusal } from '../../../../lib/write-or-find';
import type { PermissionReply } from '../clients/calls/interactions';
import type { ComputerCalls } from '../clients/computer';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { takeAsked } from '../sessions/model/list-plan';
import { isSessionAtWork } from '../sessions/model/state/conversation';
import { createIntents, type OnFailure } from './intents';
import type { AskDialogQuestion } from './model/ask/ask-dialog';
import { askDialogAnswerFromRows } from './model/ask/ask-dialog-answer';
import type { InteractionChange } from './model/interaction-state';
import { answersFor, nextAnswer } from './model/multi-select';
import type { PendingQuestion } from './model/pending-request';
import { isNextOfSeries } from './model/question-multi-drive';
import { createStops } from './stops';
import { answerTexts } from './texts';

type Rows = readonly (readonly string[])[];

interface Answer {
  readonly sessionId: string;
  readonly requestId: string;
  readonly what: keyof typeof answerTexts;
  /** Takes what was asked off the screen. */
  readonly remove: InteractionChange;
  readonly send: (calls: ComputerCalls) => Promise<unknown>;
  readonly onFailure?: OnFailure | undefined;
}

/** After a read that failed. */
const AGAIN_MS = 3000;

const withoutRequest = <Request extends { readonly id: string }>(
  open: Readonly<Record<string, readonly Request[]>>,
  { sessionId, requestId }: Pick<Answer, 'sessionId' | 'requestId'>,
) =>
  withEntry(
    open,
    sessionId,
    (entryOf(open, sessionId) ?? []).filter(({ id }) => id !== requestId),
  );

export function createInteractionRuntime(core: Core, ask: Ask<'link' | 'computer', 'conversations'>) {
  const { clock, domains, log, read, submit } = core;
  const { interaction } = domains;
  const intents = createIntents(core, ask);
  const { act, tellFailure, workspaceOf } = intents;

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

  /** Answers whether the computer has it. */
  const give = async (answer: Answer): Promise<boolean> => {
    const { sessionId, requestId, what, remove, send, onFailure } = answer;
    const texts = answerTexts[what];
    const name = requestId.slice(0, 12);
    try {
      return await act(workspaceOf(sessionId), async ({ budget, scope, isCurrent, take }) => {
        requireCommitted(await submit([interaction.update(remove, isCurrent)]), 'intent_scope_cancelled');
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
          const wasAnswered = isRefusal(error) && (await isSettled().catch(() => false));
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

  const questionOf = (sessionId: string, requestId: string): PendingQuestion | undefined =>
    entryOf(read().pendingQuestionsByConversation, sessionId)?.find(({ id }) => id === requestId);

  const giveToQuestion = (question: Omit<Answer, 'remove'>): Promise<boolean> => {
    interaction.noteAnswered(question.requestId, clock.wall());
    return give({
      ...question,
      remove: ({ pendingQuestionsByConversation: open }) => ({ pendingQuestionsByConversation: withoutRequest(open, question) }),
    });
  };

  const submitQuestionResponse = (
    sessionId: string,
    requestId: string,
    rows: Rows,
    onFailure?: OnFailure,
    isTimedOut = false,
  ): Promise<boolean> => {
    const form = questionOf(sessionId, requestId)?.nativeAsk as readonly AskDialogQuestion[] | undefined;
    const send = async (calls: ComputerCalls) =>
      form === undefined
        ? calls.replyQuestion(requestId, rows)
        : calls.replyNativeAsk(requestId, askDialogAnswerFromRows(form, rows, isTimedOut));
    return giveToQuestion({ sessionId, requestId, what: 'question', send, onFailure });
  };

  return {
    async respondToPermission(sessionId: string, requestId: string, decision: PermissionReply, onFailure?: OnFailure): Promise<void> {
      await give({
        sessionId,
        requestId,
        what: 'permission',
        remove: ({ pendingPermissionsByConversation: open }) => ({
          pendingPermissionsByConversation: withoutRequest(open, { sessionId, requestId }),
        }),
        send: (calls) => calls.replyPermission(requestId, decision),
        onFailure,
      });
    },

    /** One row of chosen or written texts for each question. */
    async respondToQuestion(sessionId: string, requestId: string, rows: Rows, onFailure?: OnFailure, isTimedOut?: boolean): Promise<void> {
      await submitQuestionResponse(sessionId, requestId, rows, onFailure, isTimedOut);
    },

    /** The whole selection at once, however the computer asks for it. */
    async respondToQuestionMulti(sessionId: string, requestId: string, wanted: readonly string[], onFailure?: OnFailure): Promise<void> {
      const question = questionOf(sessionId, requestId);
      if (question?.nativeAsk !== undefined) {
        await submitQuestionResponse(sessionId, requestId, [wanted], onFailure);
        return;
      }
      const { first, series } = answersFor(question ?? { id: requestId, sessionID: sessionId, questions: [] }, wanted);
      interaction.setSeries(series);
      await submitQuestionResponse(sessionId, requestId, [[first]], onFailure);
    },

    async rejectQuestion(sessionId: string, requestId: string, onFailure?: OnFailure): Promise<void> {
      interaction.setSeries(null);
      await giveToQuestion({ sessionId, requestId, what: 'rejection', send: (calls) => calls.rejectQuestion(requestId), onFailure });
    },

    /** The computer asks the next part of a question that the user has already answered as a whole. */
    async answerNext(sessionId: string, question: PendingQuestion): Promise<void> {
      const series = interaction.series();
      if (series === null || !isNextOfSeries(series, question) || interaction.isQuestionGuarded(question.id, clock.wall())) return;
      const { answer: label, left } = nextAnswer(series, question);
      interaction.setSeries(left);
      // The question is the user's again.
      if (!(await submitQuestionResponse(sessionId, question.id, [[label]]))) interaction.setSeries(null);
    },

    ...createStops(core, ask, intents),
  };
}
