import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import type { Attempt } from '../../features/friends/write-once';
import { writingOf } from '../../features/friends/writing';
import { appState } from '../../platform/app-state';
import { usePress } from '../page-work/use-press';
import { useCore } from '../shell/app-core';

/** The text that somebody writes in a conversation. `hasArrived` looks at what the page shows, which is named by `shown`. */
export function useWriting(conversation: string, shown: unknown, hasArrived: (attempt: Attempt) => boolean) {
  const { drafts, store } = useCore();
  const [writing] = useState(() =>
    writingOf({ drafts, owner: snapshotOwnerFromState(store.getState(), 'cloud') ?? '', key: conversation }),
  );
  const { text, targets, isSending } = useStore(writing.store);
  const { press } = usePress<'send'>();
  const settle = useEffectEvent(() => {
    writing.settle(hasArrived);
  });
  useEffect(() => {
    void writing.loaded.then(settle);
  }, [writing, shown]);
  useEffect(() => {
    const leave = () => void writing.flush();
    const stop = appState.subscribe(leave);
    return () => {
      stop();
      leave();
    };
  }, [writing]);
  return {
    text,
    targets,
    write: writing.write,
    mention: writing.mention,
    lastTry: writing.lastTry,
    isSending,
    isReady: text.trim() !== '' && !isSending,
    send(begin: Parameters<typeof writing.send>[0], failed: (error: unknown) => void) {
      void press('send', () => writing.send(begin), { failed });
    },
  };
}
