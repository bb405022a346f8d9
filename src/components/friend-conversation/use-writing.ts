import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import type { Attempt } from '../../features/friends/write-once';
import { writingOf, type Writing } from '../../features/friends/writing';
import { appState } from '../../platform/app-state';
import { usePress } from '../page-work/use-press';
import { useCore } from '../shell/app-core';

/**
 * What is being written in a conversation. Its page is not drawn anew with each key. `hasArrived` looks at what the page shows, and is
 * asked again whenever `shown` changes.
 */
export function useWriting(conversation: string, shown: unknown, hasArrived: (attempt: Attempt) => boolean): Writing {
  const { drafts, store } = useCore();
  const [writing] = useState(() =>
    writingOf({ drafts, owner: snapshotOwnerFromState(store.getState(), 'cloud') ?? '', key: conversation }),
  );
  const settle = useEffectEvent(() => {
    writing.settle(hasArrived);
  });
  useEffect(() => {
    void writing.loaded.then(settle);
  }, [writing, shown]);
  useEffect(() => {
    const leave = () => void writing.flush();
    const stops = [appState.subscribe(leave), writing.follow()];
    return () => {
      for (const stop of stops) stop();
      leave();
    };
  }, [writing]);
  return writing;
}

/** The same for the row with the field. */
export function useWritten(writing: Writing) {
  const { text, targets, isSending } = useStore(writing.store);
  const { press } = usePress<'send'>();
  return {
    text,
    targets,
    isSending,
    isReady: text.trim() !== '' && !isSending,
    send(begin: Parameters<Writing['send']>[0], failed: (error: unknown) => void) {
      void press('send', () => writing.send(begin), { failed });
    },
  };
}
