import { deviceCopy } from '../../../features/control-plane/core/copy/copy';
import { useState } from 'react';
import { useApp } from '../../shell/app-core';

/** The button that asks the computer how the session stands. */
export function useSessionSync(id: string, fail: (text: string) => void) {
  const connected = useApp((state) => state.connectionState === 'connected');
  const refresh = useApp((state) => state.refreshConversation);
  const [busy, setBusy] = useState(false);
  const { workHistory: copy } = deviceCopy();
  const sync = async () => {
    if (!connected) {
      fail(copy.offline);
      return;
    }
    setBusy(true);
    if (!(await refresh(id))) fail(copy.failure);
    setBusy(false);
  };
  return { label: busy ? copy.syncing : copy.sync, busy, onPress: () => void sync() };
}
