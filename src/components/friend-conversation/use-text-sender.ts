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
    const { accountUser, askAccount, writeAccount, askBridge, bridgeCommand } = store.getState();
    return createTextSender({
      to,
      askBridge,
      bridgeCommand,
      sendCard: (person, text, find) => writeAccount((calls) => calls.sendCard({ to: [person], type: 'text', text }), find),
      readCards: async (person) => (await askAccount((calls) => calls.getCardsWith(person))).flatMap((card) => readAccountCard(card) ?? []),
      makeKey: () => makeKey('mob', { clock, random }),
      lastTry,
      isHere: () => store.getState().accountUser?.id === accountUser?.id,
    });
  });
  return send;
}
