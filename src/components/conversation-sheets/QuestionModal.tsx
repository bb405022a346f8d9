import { ASK_FORM_PROTOCOL, type AskDialogQuestion } from '../../features/control-plane/prompts/model/ask/ask-dialog';
import type { PendingQuestion } from '../../features/control-plane/prompts/model/pending-request';
import { useOpenModal } from '../shell/use-open-modal';
import { NativeHtmlQuestionForm } from './form/NativeHtmlQuestionForm';
import { LegacyQuestionModal } from './LegacyQuestionModal';
import type { QuestionModalProps } from './QuestionDialog';
import { useLast } from './use-last';

/** The assistant needs to know something before it goes on. */
export function QuestionModal({
  request: open,
  active,
  ...rest
}: Omit<QuestionModalProps, 'request'> & { readonly request: PendingQuestion | null }) {
  const request = useLast(open);
  const isOpen = active && open !== null;
  useOpenModal('question', isOpen);
  if (request === null) return null;
  const questions = (request.nativeAsk ?? []) as readonly AskDialogQuestion[];
  const props = { ...rest, request, active: isOpen };
  const isForm = questions.some(({ form }) => form === ASK_FORM_PROTOCOL);
  return isForm ? <NativeHtmlQuestionForm {...props} questions={questions} /> : <LegacyQuestionModal {...props} />;
}
