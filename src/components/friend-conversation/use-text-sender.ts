import { useState } from 'react';
import { makeKey } from '../../features/friends/make-key';
import { readAccountCard } from '../../features/friends/model/account-card';
import type { ConversationWith } from '../../features/friends/model/conversation-key';
import { createTextSender } from '../../features/friends/send-text';
import type { LastTry } from '../../features/friends/write-once';
import { clock } from '../../platform/clock';
import { random } from '../../platform/random';
import { useCore } from '../shell/app-core';

export function useTextSender(to: ConversationWith, lastTry: LastTry) {
  const { store } = useCore();
  const [send] = useState(() => {
    const now = store.getState;
    const me = now().accountUser?.id;
    return createTextSender({
      to,
      askBridge: (...question) => now().askBridge(...question),
      bridgeCommand: (...command) => now().bridgeCommand(...command),
      sendCard: (person, text, find) => now().writeAccount((calls) => calls.sendCard({ to: [person], type: 'text', text }), find),
      readCards: async (person) =>
        (await now().askAccount((calls) => calls.getCardsWith(person))).flatMap((card) => readAccountCard(card) ?? []),
      makeKey: () => makeKey('mob', { clock, random }),
      lastTry,
      isHere: () => now().accountUser?.id === me,
    });
  });
  return send;
}
