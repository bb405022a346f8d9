import { useState } from 'react';
import { readAccountCard } from '../../features/friends/model/account-card';
import type { ConversationWith } from '../../features/friends/model/conversation-key';
import { createTextSender } from '../../features/friends/send-text';
import type { LastTry } from '../../features/friends/write-once';
import { useCore } from '../shell/app-core';
import { makeKey } from './use-requests';

export function useTextSender(to: ConversationWith, lastTry: LastTry) {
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
      lastTry,
    });
  });
  return send;
}
