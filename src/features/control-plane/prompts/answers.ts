// What the user answers when running sessions ask, and how they are stopped.
import { entryOf } from '../../../../lib/records';
import type { PermissionReply } from '../clients/calls/interactions';
import type { ComputerCalls } from '../clients/computer';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { type Answer, createGiveAnswer } from './give-answer';
import { createIntents, type OnFailure } from './intents';
import type { AskDialogQuestion } from './model/ask/ask-dialog';
import { askDialogAnswerFromRows } from './model/ask/ask-dialog-answer';
import { answersFor, nextAnswer } from './model/multi-select';
import type { PendingQuestion } from './model/pending-request';
import { isNextOfSeries } from './model/question-multi-drive';
import { createStops } from './stops';

type Rows = readonly (readonly string[])[];

export function createInteractionRuntime(core: Core, ask: Ask<'link' | 'computer', 'conversations'>) {
  const { clock, domains, read } = core;
  const { interaction } = domains;
  const intents = createIntents(core, ask);
  const give = createGiveAnswer(core, ask, intents);

  const questionOf = (sessionId: string, requestId: string): PendingQuestion | undefined =>
    entryOf(read().pendingQuestionsByConversation, sessionId)?.find(({ id }) => id === requestId);

  const giveToQuestion = (answer: Answer): Promise<boolean> => {
    interaction.noteAnswered(answer.requestId, clock.wall());
    return give(answer);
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

  // These answer whether the computer has it.
  return {
    respondToPermission: (sessionId: string, requestId: string, decision: PermissionReply, onFailure?: OnFailure) =>
      give({ sessionId, requestId, what: 'permission', send: (calls) => calls.replyPermission(requestId, decision), onFailure }),

    /** One row of chosen or written texts for each question. */
    respondToQuestion: submitQuestionResponse,

    /** The whole selection at once, however the computer asks for it. */
    respondToQuestionMulti(sessionId: string, requestId: string, wanted: readonly string[], onFailure?: OnFailure): Promise<boolean> {
      const question = questionOf(sessionId, requestId);
      if (question?.nativeAsk !== undefined) return submitQuestionResponse(sessionId, requestId, [wanted], onFailure);
      const { first, series } = answersFor(question ?? { id: requestId, sessionID: sessionId, questions: [] }, wanted);
      interaction.setSeries(series);
      return submitQuestionResponse(sessionId, requestId, [[first]], onFailure);
    },

    rejectQuestion(sessionId: string, requestId: string, onFailure?: OnFailure): Promise<boolean> {
      interaction.setSeries(null);
      return giveToQuestion({ sessionId, requestId, what: 'rejection', send: (calls) => calls.rejectQuestion(requestId), onFailure });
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
