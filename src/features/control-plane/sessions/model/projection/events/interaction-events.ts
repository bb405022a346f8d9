// Permissions and questions that wait for the user, and what became of them.
import { removeEntry, setEntry } from '../../../../../../../lib/growing-map';
import { isName, isRecord, isText, present, textOr } from '../../../../../../../lib/json';
import { withMember } from '../../../../../../../lib/set-members';
import { readAskDialogQuestions } from '../../../../prompts/model/ask/ask-dialog';
import { askDialogAnswerPreview } from '../../../../prompts/model/ask/ask-tool-result';
import { sameAskToolQuestions } from '../../../../prompts/model/ask/ask-tool-witness';
import { selectionAfter } from '../../../../prompts/model/multi-select';
import { withoutCount } from '../../../../prompts/model/question-multi-drive';
import { nextMarkerId, pushMarker } from '../push-marker';
import { callOwner, type PendingInteraction, questionReceiptKey, type SessionProjection } from '../session-projection';
import { truncateOneLine } from '../session-text';
import type { EventHandlers } from './session-event';

const ANSWER_LENGTH = 600;

/** Half a character, which a text from outside may hold, cannot be encoded. */
const encoded = (text: string) => encodeURIComponent(text.replace(/[\ud800-\udfff]/gu, '\ufffd'));

type PendingQuestion = Extract<PendingInteraction, { readonly kind: 'question' }>;

/** The row of the call that asked shows the answer itself. */
function isShownByItsCall(projection: SessionProjection, question: PendingQuestion, toolCallId: unknown, sessionId: string | undefined) {
  const call = projection.tools.get(question.toolCallId ?? '');
  return (
    question.questionKind === 'ask' &&
    question.toolCallId !== undefined &&
    question.toolCallId === toolCallId &&
    call?.tool === 'ask' &&
    // The message that made the call may still be on its way.
    (callOwner(projection, call) ?? sessionId) === sessionId &&
    sameAskToolQuestions(call.args, question.questions)
  );
}

/** The row that tells of the choices before, where several are made one at a time. */
function earlierChoice({ markers }: SessionProjection, { selected, title = '' }: PendingQuestion) {
  const question = withoutCount(title);
  if (selected === undefined || question === title) return undefined;
  const before = [...markers.values()].findLast((marker) => marker.kind === 'question' && marker.question === question);
  return before && { id: before.id, ts: before.ts };
}

function previewOf({ questions }: PendingQuestion, answer: unknown): string | undefined {
  if (isText(answer)) return truncateOneLine(answer, ANSWER_LENGTH);
  if (Array.isArray(answer) && answer.every(isText)) return truncateOneLine(answer.join('、'), ANSWER_LENGTH);
  return questions === undefined || !isRecord(answer) ? undefined : askDialogAnswerPreview(questions, answer);
}

export const interactionEvents: EventHandlers = {
  'permission.requested': (projection, { data: { requestId, tool, title } }) => {
    if (!isName(requestId)) return projection;
    const interaction: PendingInteraction = {
      kind: 'permission',
      ...present({ tool: textOr(tool, undefined), title: textOr(title, undefined) }),
    };
    return { ...projection, pendingInteractions: setEntry(projection.pendingInteractions, requestId, interaction) };
  },

  'permission.resolved': (projection, { data: { requestId, decision }, at }) => {
    const pending = isName(requestId) ? projection.pendingInteractions.get(requestId) : undefined;
    if (!isName(requestId) || pending === undefined) return projection;
    return pushMarker(
      { ...projection, pendingInteractions: removeEntry(projection.pendingInteractions, requestId) },
      {
        id: nextMarkerId(projection, 'pm'),
        ts: at,
        kind: 'permission',
        tool: (pending.kind === 'permission' ? pending.tool : undefined) ?? pending.title ?? '',
        decision: decision === 'always' || decision === 'deny' ? decision : 'allow',
      },
    );
  },

  'question.requested': (projection, { sessionId, data }) => {
    const { requestId, title, kind, questions, toolCallId, multi, selectedOptions, doneOption } = data;
    if (!isName(requestId) || projection.resolvedQuestionKeys.has(questionReceiptKey(sessionId, requestId))) return projection;
    const asked =
      kind === 'ask'
        ? { questions: readAskDialogQuestions(questions), toolCallId: textOr(toolCallId, undefined) }
        : multi === true && Array.isArray(selectedOptions)
          ? { selected: selectedOptions.filter(isText), doneOption: textOr(doneOption, undefined) }
          : {};
    const interaction: PendingInteraction = {
      kind: 'question',
      ...present({ title: textOr(title, undefined), questionKind: textOr(kind, undefined), ...asked, sessionId }),
    };
    return { ...projection, pendingInteractions: setEntry(projection.pendingInteractions, requestId, interaction) };
  },

  'question.resolved': (projection, { sessionId, data: { requestId, toolCallId, answer }, at }) => {
    const key = isName(requestId) ? questionReceiptKey(sessionId, requestId) : '';
    if (!isName(requestId) || projection.resolvedQuestionKeys.has(key)) return projection;
    const pending = projection.pendingInteractions.get(requestId);
    const question = pending?.kind === 'question' ? pending : undefined;
    if (question !== undefined && question.sessionId !== sessionId) return projection;
    const resolved = { ...projection, resolvedQuestionKeys: withMember(projection.resolvedQuestionKeys, key) };
    if (question === undefined) return resolved;
    const closed = { ...resolved, pendingInteractions: removeEntry(projection.pendingInteractions, requestId) };
    if (isShownByItsCall(projection, question, toolCallId, sessionId)) return closed;
    const { title = '', selected, doneOption } = question;
    const picked = selected === undefined || !isText(answer) ? answer : selectionAfter(answer, selected, doneOption);
    const preview = previewOf(question, picked);
    return pushMarker(closed, {
      ...(earlierChoice(projection, question) ?? { id: `q_dialog_${encoded(sessionId ?? '')}_${encoded(requestId)}`, ts: at }),
      kind: 'question',
      question: question.questions?.map((entry) => entry.question).join('\n') ?? withoutCount(title),
      answered: preview !== undefined,
      ...present({ answerPreview: preview === '' ? undefined : preview }),
    });
  },
};
