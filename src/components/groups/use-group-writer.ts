import { useState } from 'react';
import type { GroupWriter } from '../../features/friends/groups';
import { useCore } from '../shell/app-core';

/** Whoever is signed in when the page opens, as they write to groups. */
export function useGroupWriter(): GroupWriter {
  const { store } = useCore();
  const [writer] = useState((): GroupWriter => {
    const now = store.getState;
    const me = now().accountUser?.id ?? '';
    return {
      me,
      isHere: () => now().accountUser?.id === me,
      ask: (question) => now().askAccount(question),
      write: (question, find) => now().writeAccount(question, find),
    };
  });
  return writer;
}
