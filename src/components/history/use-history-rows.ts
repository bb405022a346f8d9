import { useState } from 'react';
import {
  buildAllConversationRows,
  buildWorkspaceRows,
  collectGroups,
  computeOrderSnapshot,
  connectedPcPlatform,
  type SessionListRow,
  type WorkspaceGroup,
} from '../../features/control-plane/sessions/model/session-groups';
import { clock } from '../../platform/clock';
import { useApp } from '../shell/app-core';
import type { HistoryView } from './history-view';
import { historyTexts as texts } from './texts';

/**
 * The rows of the history. Their order is that of the first drawing, so that nothing moves under a finger; a list that was empty
 * then is put in order once more when it comes.
 */
export function useHistoryRows({ view, expandedGroups, showsEarlier }: HistoryView, query: string) {
  const conversations = useApp((state) => state.conversations);
  const recents = useApp((state) => state.workspaceRecents);
  const current = useApp((state) => state.currentWorkspacePath || state.runtimeConfig.workspacePath);
  const meta = useApp((state) => state.workspaceMeta);
  const hostPlatform = useApp(connectedPcPlatform);
  const pins = useApp((state) => state.pinnedSessionIds);
  const groups = collectGroups({ conversations, recents, current, meta, hostPlatform });
  const { snapshot, putInOrder } = useFrozenOrder(groups, conversations.length === 0);

  const rowsOf = (): readonly SessionListRow[] => {
    if (query !== '')
      return conversations
        .filter(({ title }) => (title || texts.unnamed).toLowerCase().includes(query))
        .map((conversation) => ({ kind: 'session', conversation, workspace: conversation.directory }));
    if (view === 'all') return buildAllConversationRows({ conversations, snapshot, pins });
    return buildWorkspaceRows({ groups, snapshot, pins, expandedGroups, showHidden: showsEarlier });
  };
  return { rows: rowsOf(), putInOrder };
}

function useFrozenOrder(groups: readonly WorkspaceGroup[], isEmpty: boolean) {
  const freeze = (isAwaited: boolean) => ({ snapshot: computeOrderSnapshot(groups, clock.wall()), isAwaited });
  const [frozen, setFrozen] = useState(() => freeze(isEmpty));
  let { snapshot } = frozen;
  if (frozen.isAwaited && !isEmpty) {
    const next = freeze(false);
    setFrozen(next);
    ({ snapshot } = next);
  }
  return {
    snapshot,
    putInOrder() {
      setFrozen({ snapshot, isAwaited: true });
    },
  };
}
