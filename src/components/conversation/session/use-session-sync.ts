import { useState } from 'react';
import { isInReach } from '../../../features/control-plane/connection/model/is-in-reach';
import { deviceCopy } from '../../../features/control-plane/core/copy/copy';
import { useCore } from '../../shell/app-core';

/** The button that asks the computer how the session stands. */
export function useSessionSync(id: string, fail: (text: string) => void, clear: () => void) {
  const { store } = useCore();
  const [busy, setBusy] = useState(false);
  const { workHistory: copy } = deviceCopy();
  const sync = async () => {
    const { reachComputer, refreshConversation } = store.getState();
    clear();
    setBusy(true);
    await reachComputer();
    if (!isInReach(store.getState())) fail(copy.offline);
    else if (!(await refreshConversation(id))) fail(copy.failure);
    setBusy(false);
  };
  return { label: busy ? copy.syncing : copy.sync, busy, onPress: () => void sync() };
}
