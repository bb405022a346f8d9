import { useEffect, useState } from 'react';
import { isAbort } from '../../../lib/coded-error';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { modelTexts as texts } from './texts';

/** Asks the computer for its models as somebody begins to look at them. Answers how to ask once more; null unless that has failed. */
export function useFreshCatalog(): (() => void) | null {
  const { store } = useCore();
  const isConnected = useOrvoStore((state) => state.connectionState === 'connected');
  const isEmpty = useOrvoStore((state) => state.agentCatalog === null);
  const [hasFailed, setFailed] = useState(false);
  const [tries, setTries] = useState(0);
  useEffect(() => {
    let isSeen = true;
    const settle = (error?: unknown) => {
      if (isSeen) setFailed(error !== undefined && !isAbort(error));
    };
    store
      .getState()
      .loadAgentCatalog(true)
      .then(() => {
        settle();
      }, settle);
    return () => {
      isSeen = false;
    };
  }, [store, isConnected, tries]);

  const loadAgain = () => {
    setFailed(false);
    setTries(tries + 1);
  };
  const problem = { kind: 'error', text: texts.unavailable, actions: [{ label: texts.loadAgain, onPress: loadAgain }] } as const;
  const progress = { kind: 'progress', text: texts.loading } as const;
  useChatStatusNotice(isEmpty ? (hasFailed ? problem : progress) : null, { surface: 'model-loading', active: true });
  return hasFailed ? loadAgain : null;
}
