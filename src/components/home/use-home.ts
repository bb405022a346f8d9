import { router, useIsFocused } from 'expo-router';
import { useEffect } from 'react';
import { Keyboard } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import type { FirstMessage } from '../../features/control-plane/prompts/model/first-message';
import { PENDING_ID } from '../../features/control-plane/prompts/model/pending-first-message';
import { clock } from '../../platform/clock';
import type { OnSend } from '../composer/send-draft';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useFirstQuery } from '../status/use-first-query';
import type { HomeMessage } from './first-message';
import { homeNotice } from './home-notice';
import { canSend, homeFactsOf, homeStateOf } from './home-state';
import { firstMessageOf } from './send-first';

/** What the home page knows, what it has to tell, and how a message leaves it. */
export function useHome(isVisible: boolean, chooseModel: () => void) {
  const { store } = useCore();
  const home = homeStateOf(useOrvoStore(useShallow(homeFactsOf)));
  const { draft } = home;
  useOverMessage(isVisible, home.message);
  const query = useFirstQuery(isVisible);
  const now = () => homeStateOf(store.getState());

  const start = (first: FirstMessage) => {
    Keyboard.dismiss();
    const safe = store.getState().startPendingFirstMessage(first);
    router.push({ pathname: '/conversation/[id]', params: { id: PENDING_ID } });
    return safe;
  };
  const send: OnSend = (text, attachments, handoff) => start(firstMessageOf({ text, attachments, handoff }, now(), draft));
  const actions = {
    /** As it was saved, under its own id. */
    retry() {
      const { message } = now();
      if (message?.fate !== 'kept') return;
      const { text, attachments, model, thinkingLevel, scope } = message.pending;
      void start({ text, attachments, model, thinkingLevel, directory: scope.directory });
    },
    query() {
      if (now().message?.fate === 'unclear') query();
    },
    readAgain: () => void store.getState().refreshHomeModel(),
    chooseModel,
  };
  return {
    ...home,
    notice: homeNotice(home, actions, deviceCopy()),
    send,
    canSend: () => canSend(now()),
  };
}

/** How long the page says that a message has arrived. */
const ARRIVED_MS = 3000;

/** One that arrives while the user waits for it here, and one that has failed once the user has gone on to something else. */
function useOverMessage(isVisible: boolean, message: HomeMessage | null): void {
  const isOver = useOrvoStore((state) => state.pendingFirstMessage?.status === 'ready');
  const consume = useOrvoStore((state) => state.consumePendingFirstMessage);
  const dismiss = useOrvoStore((state) => state.dismissFailedFirstMessage);
  const isToldOf = useIsFocused() && (message?.fate === 'failed' || message?.fate === 'elsewhere');
  useEffect(() => {
    return isVisible && isOver ? clock.schedule(() => void consume(), ARRIVED_MS) : undefined;
  }, [isVisible, isOver, consume]);
  useEffect(() => (isToldOf ? () => void dismiss() : undefined), [isToldOf, dismiss]);
}
