import { PENDING_ID } from '../../features/control-plane/prompts/model/pending-first-message';
import { useCore } from '../shell/app-core';
import { statusTexts } from './texts';
import { useChatStatusNotice } from './use-chat-status-notice';

/** Asks the computer what became of the first message. When that fails, it is told. */
export function useFirstQuery(active: boolean) {
  const { store } = useCore();
  const { publish, clear } = useChatStatusNotice(null, { surface: 'first-message-query', active });
  const fail = (text: string) => {
    publish({ kind: 'error', text, actions: [{ label: statusTexts.understood, onPress: clear, closes: true }] });
  };
  return () => {
    const { pendingFirstMessage, queryUnknownPrompt } = store.getState();
    if (pendingFirstMessage === null) return;
    clear();
    void queryUnknownPrompt(PENDING_ID, pendingFirstMessage.clientRequestId, fail);
  };
}
