import { useState } from 'react';
import type { RuntimeData } from '../../../features/control-plane/core/state';
import type { ChatRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useOrvoStore } from '../../shell/app-core';

const NO_ROWS: readonly ChatRow[] = [];

/**
 * What the store shows of a session. While a page without a session is in front, and until this one is read again, the rows stay as they
 * were: whoever comes back finds the place where they were reading. They go when another session opens or another computer is chosen.
 */
export function useSessionRows(id: string): readonly ChatRow[] {
  const [select] = useState(() => createSelection(id));
  return useOrvoStore(select);
}

function createSelection(id: string) {
  let rows = NO_ROWS;
  let computer = '';
  let isBehind = false;
  return ({ activeSessionId, activeSessionRows, conversations, runtimeConfig: { deviceId } }: RuntimeData): readonly ChatRow[] => {
    const isActive = activeSessionId === id;
    const isLeft = activeSessionId === null && conversations.some((conversation) => conversation.id === id);
    if (deviceId !== computer || (!isActive && !isLeft)) rows = NO_ROWS;
    computer = deviceId;
    if (!isActive) isBehind = true;
    else if (!isBehind || activeSessionRows.length > 0) {
      isBehind = false;
      rows = activeSessionRows;
    }
    return rows;
  };
}
