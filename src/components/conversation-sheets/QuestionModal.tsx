import { useEffect } from 'react';
import { ASK_FORM_PROTOCOL, type AskDialogQuestion } from '../../features/control-plane/prompts/model/ask-dialog';
import { useCore } from '../shell/app-core';
import { LegacyQuestionModal } from './LegacyQuestionModal';
import { NativeHtmlQuestionForm } from './NativeHtmlQuestionForm';
import type { QuestionModalProps } from './QuestionDialog';

/** The assistant needs to know something before it goes on. */
export function QuestionModal(props: QuestionModalProps) {
  const { request, active } = props;
  const { registerModal } = useCore().diagnostics.forensics;
  const isOpen = active && request !== null;
  useEffect(() => {
    registerModal('question', isOpen);
    return () => {
      registerModal('question', false);
    };
  }, [registerModal, isOpen]);
  const questions = (request?.nativeAsk ?? []) as readonly AskDialogQuestion[];
  if (request === null || !questions.some(({ form }) => form === ASK_FORM_PROTOCOL)) return <LegacyQuestionModal {...props} />;
  return <NativeHtmlQuestionForm {...props} request={request} questions={questions} />;
}
