import { useState } from 'react';
import { entryOf } from '../../../lib/records';
import type { PendingPermission, PendingQuestion } from '../../features/control-plane/prompts/model/pending-request';
import { useOrvoStore } from '../shell/app-core';

const NO_PERMISSIONS: readonly PendingPermission[] = [];
const NO_QUESTIONS: readonly PendingQuestion[] = [];

/**
 * The one thing that a session asks on the screen. It stays until it is settled, whatever else is asked meanwhile: nobody approves
 * what has just come under the thumb, and no answer that is half written goes away.
 */
export function useShownRequest(sessionId: string) {
  const permissions = useOrvoStore((state) => entryOf(state.pendingPermissionsByConversation, sessionId) ?? NO_PERMISSIONS);
  const questions = useOrvoStore((state) => entryOf(state.pendingQuestionsByConversation, sessionId) ?? NO_QUESTIONS);
  const [shownId, setShownId] = useState<string | null>(null);
  const isShown = ({ id }: { readonly id: string }) => id === shownId;
  const held = { permission: permissions.find(isShown), question: questions.find(isShown) };
  const permission = held.permission ?? (held.question === undefined ? permissions[0] : undefined);
  const question = permission === undefined ? (held.question ?? questions[0]) : undefined;
  const id = (permission ?? question)?.id ?? null;
  if (id !== shownId) setShownId(id);
  return {
    permission: permission ?? null,
    question: question ?? null,
    permissionCount: permissions.length,
    questionCount: questions.length,
  };
}
