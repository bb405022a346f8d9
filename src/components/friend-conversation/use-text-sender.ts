import { useState } from 'react';
import { readAccountCard } from '../../features/friends/model/account-card';
import type { ConversationWith } from '../../features/friends/model/conversation-key';
import { createTextSender } from '../../features/friends/send-text';
import { useCore } from '../shell/app-core';
import { makeKey } from './use-requests';

/** Lives as long as the conversation is open: it knows of the last try that nobody has answered. */
export function useTextSender(to: ConversationWith) {
  const { store } = useCore();
  const [send] = useState(() => {
    const now = store.getState;
    return createTextSender({
      to,
      askBridge: (...question) => now().askBridge(...question),
      bridgeCommand: (...command) => now().bridgeCommand(...command),
      sendCard: (person, text, find) => now().writeAccount((calls) => calls.sendCard({ to: [person], type: 'text', text }), find),
      readCards: async (person) =>
        (await now().askAccount((calls) => calls.getCardsWith(person))).flatMap((card) => readAccountCard(card) ?? []),
      makeKey: () => makeKey('mob'),
    });
  });
  return send;
}
