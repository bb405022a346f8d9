import { useIsFocused } from 'expo-router';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { failureText } from '../../features/control-plane/core/failure-text';
import { shareGate } from '../../features/share-intake/share-gate';
import type { SharedFile } from '../../features/share-intake/shared-files';
import { appState } from '../../platform/app-state';
import { clock } from '../../platform/clock';
import { useOrvoStore, useCore } from '../shell/app-core';
import { shareTexts as texts } from './texts';

const meanings = {
  draft_attachment_quota: texts.tooLarge,
  draft_attachment_size: texts.tooLarge,
  draft_copy_unverified: texts.notWhole,
  draft_share_import_conflict: texts.notWhole,
  draft_attachment_missing_or_changed: texts.notWhole,
};

/** Puts what was shared into the draft of the home page, as soon as there is one, and says how each file fares. */
export function useShareImport(onAllDone: () => void) {
  const { store, sharedFiles } = useCore();
  const focused = useIsFocused();
  const target = useOrvoStore((state) => JSON.stringify(shareGate(state)));
  const [files, setFiles] = useState<readonly SharedFile[] | null>(null);
  const [failures, setFailures] = useState<Readonly<Record<string, string>>>({});
  const [error, setError] = useState('');
  const [busy, setBusy] = useState(false);
  const running = useRef(false);
  const isWantedAgain = useRef(false);
  const isHere = useRef(false);

  const importAll = async () => {
    const gate = shareGate(store.getState());
    const listed = await sharedFiles.listSharedFiles();
    setFiles(listed);
    if (typeof gate === 'string') return;
    const isWanted = () => isHere.current && JSON.stringify(shareGate(store.getState())) === JSON.stringify(gate);
    let count = 0;
    for (const file of listed) {
      if (!isWanted()) return;
      try {
        await sharedFiles.importInto(file, gate, isWanted);
        count++;
      } catch (failure) {
        setFailures((known) => ({ ...known, [file.id]: failureText(failure, texts.notSaved, meanings) }));
      }
    }
    const left = await sharedFiles.listSharedFiles();
    setFiles(left);
    if (left.length === 0 && count > 0 && isWanted()) onAllDone();
  };

  /** One piece of work at a time; whoever asks meanwhile is served once more at the end. */
  const work = async (task: () => Promise<void>, failed: string): Promise<void> => {
    if (running.current) {
      isWantedAgain.current = true;
      return;
    }
    running.current = true;
    setBusy(true);
    setError('');
    try {
      await task();
      while (isWantedAgain.current && isHere.current) {
        isWantedAgain.current = false;
        await importAll();
      }
    } catch (failure) {
      setError(failureText(failure, failed));
    } finally {
      running.current = false;
      setBusy(false);
    }
  };
  const start = useEffectEvent(() => void work(importAll, texts.failed));

  useEffect(() => {
    isHere.current = focused;
    if (!focused) return undefined;
    const cancel = clock.schedule(start, 0);
    const stop = appState.subscribe((name) => {
      if (name === 'active') start();
    });
    return () => {
      isHere.current = false;
      cancel();
      stop();
    };
  }, [focused, target]);

  return {
    files,
    failures,
    error,
    busy,
    gate: JSON.parse(target) as ReturnType<typeof shareGate>,
    retry: () => void work(importAll, texts.failed),
    remove: (file: SharedFile) =>
      void work(async () => {
        await sharedFiles.cancelFile(file);
        setFiles((known) => known?.filter(({ id }) => id !== file.id) ?? null);
      }, texts.notRemoved),
  };
}
