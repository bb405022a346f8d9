import { useState } from 'react';
import type { GroupWriter } from '../../features/friends/groups';
import { useCore } from '../shell/app-core';

/** Whoever is signed in when the page opens, as they write to groups. */
export function useGroupWriter(): GroupWriter {
  const { store } = useCore();
  const [writer] = useState((): GroupWriter => {
    const { accountUser, askAccount: ask, writeAccount: write } = store.getState();
    const me = accountUser?.id ?? '';
    return { me, isHere: () => store.getState().accountUser?.id === me, ask, write };
  });
  return writer;
}
