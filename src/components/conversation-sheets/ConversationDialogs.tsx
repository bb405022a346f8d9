import { useOrvoStore } from '../shell/app-core';
import type { ChatStatusPublisher } from '../status/use-chat-status-notice';
import { PermissionModal } from './PermissionModal';
import { QuestionModal } from './QuestionModal';
import { useAnswering } from './use-answering';
import { useShownRequest } from './use-shown-request';

interface ConversationDialogsProps {
  readonly sessionId: string;
  /** Whether the page is the one in front. */
  readonly active: boolean;
  readonly notices: ChatStatusPublisher;
  readonly onFailure: (text: string) => void;
}

/** What a session asks its user, over the page of that session. */
export function ConversationDialogs({ sessionId, active, notices, onFailure }: ConversationDialogsProps) {
  const { permission, permissionCount, question, questionCount } = useShownRequest(sessionId);
  const { submitting, give } = useAnswering((permission ?? question)?.id ?? null, notices, onFailure);
  const respondToPermission = useOrvoStore((state) => state.respondToPermission);
  const respondToQuestion = useOrvoStore((state) => state.respondToQuestion);
  const respondToQuestionMulti = useOrvoStore((state) => state.respondToQuestionMulti);
  const rejectQuestion = useOrvoStore((state) => state.rejectQuestion);
  return (
    <>
      <PermissionModal
        request={permission}
        active={active}
        queueCount={permissionCount}
        submitting={submitting}
        onRespond={(reply) => {
          if (permission !== null) void give((fail) => respondToPermission(sessionId, permission.id, reply, fail));
        }}
      />
      <QuestionModal
        request={question}
        active={active}
        queueCount={questionCount}
        submitting={submitting}
        onSubmit={(rows, timedOut) => {
          if (question !== null) void give((fail) => respondToQuestion(sessionId, question.id, rows, fail, timedOut));
        }}
        onSubmitMulti={(labels) => {
          if (question !== null) void give((fail) => respondToQuestionMulti(sessionId, question.id, labels, fail));
        }}
        onReject={() => {
          if (question !== null) void give((fail) => rejectQuestion(sessionId, question.id, fail));
        }}
      />
    </>
  );
}
