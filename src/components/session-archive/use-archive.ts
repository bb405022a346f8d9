import { useEffect, useState, useSyncExternalStore } from 'react';
import { clock } from '../../platform/clock';
import { useCore } from '../shell/app-core';
import { createArchiveSession } from './archive-session';

/** The archive of one compaction, read as long as its page is there. Another one is another component. */
export function useArchive(sessionId: string, compactionId: string) {
  const { store } = useCore();
  const [{ subscribe, getState, start, dispose, loadOlder, retry }] = useState(() =>
    createArchiveSession({
      compactionId,
      fetchPage: (cursor) => store.getState().loadArchivePage(sessionId, compactionId, cursor),
      now: clock.wall,
    }),
  );
  useEffect(() => {
    void start();
    return dispose;
  }, [start, dispose]);
  return { state: useSyncExternalStore(subscribe, getState), loadOlder, retry };
}
