import { useEffect, useState } from 'react';
import { failureText, failureSentence } from '../../features/control-plane/core/failure-text';
import type { Conversation } from '../../features/control-plane/sessions/model/state/conversation';
import type { WorkspaceMetaPatch } from '../../features/control-plane/sessions/workspaces';
import { clock } from '../../platform/clock';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import type { HeldWorkspace } from './HistoryRow';
import { showSessionMenu, showWorkspaceMenu } from './menus';
import { historyTexts as texts } from './texts';

const SLIDE_MS = 300;

/** What the user can do with sessions and workspaces. What fails is said above the list; nothing is tried again by itself. */
export function useHistoryActions(active: boolean) {
  const { store } = useCore();
  const [busy, setBusy] = useState(false);
  const [renaming, setRenaming] = useState<Conversation | null>(null);
  const [isOutdated, setOutdated] = useState(false);
  const failures = useChatStatusNotice(null, { surface: 'history-action', active });

  // The events of a session do not tell the list when it changed last, so that is read. Nothing is asked while the drawer slides in.
  const connected = useOrvoStore((state) => state.connectionState === 'connected');
  useEffect(() => {
    if (!connected) return undefined;
    const refresh = async () => {
      setOutdated(!(await store.getState().refreshConversations({ respectTtl: true })));
    };
    return clock.schedule(() => void refresh(), SLIDE_MS);
  }, [store, connected]);

  const reportHistoryError = (text: string, error: unknown) => {
    failures.publish({
      kind: 'error',
      text: failureSentence(error, text),
      details: failureText(error, text),
      actions: [{ label: texts.dismiss, onPress: failures.clear, closes: true }],
    });
  };
  /** `change` answers whether the list is up to date after it. */
  const run = async (change: () => Promise<boolean>, failure: string): Promise<boolean> => {
    if (busy || store.getState().accessToken === null) return false;
    failures.clear();
    setBusy(true);
    let isDone = true;
    try {
      setOutdated(!(await change()));
    } catch (error) {
      isDone = false;
      reportHistoryError(failure, error);
    }
    setBusy(false);
    return isDone;
  };
  const mark = async (path: string, patch: WorkspaceMetaPatch) => {
    try {
      await store.getState().patchWorkspaceMeta(path, patch);
    } catch (error) {
      reportHistoryError(texts.actionFailed, error);
    }
  };

  const loadMore = async () => {
    failures.clear();
    if (!(await store.getState().loadMoreConversations())) reportHistoryError(texts.moreFailed, undefined);
  };

  return {
    busy,
    loadMore,
    isOutdated,
    async readAgain(): Promise<boolean> {
      const { reachComputer, refreshConversations } = store.getState();
      await reachComputer();
      const isFresh = await refreshConversations();
      setOutdated(!isFresh);
      return isFresh;
    },

    renaming,
    endRenaming() {
      setRenaming(null);
    },
    async submitRename(title: string) {
      if (renaming === null || title.trim() === '') return;
      const { id } = renaming;
      if (await run(() => store.getState().renameSession(id, title.trim()), texts.renameFailed)) setRenaming(null);
    },

    handleLongPress(conversation: Conversation) {
      if (busy) return;
      const { id } = conversation;
      const { pinnedSessionIds, togglePinnedSession } = store.getState();
      showSessionMenu(conversation, {
        isPinned: pinnedSessionIds.has(id),
        onPin: () => void togglePinnedSession(id),
        onRename() {
          setRenaming(conversation);
        },
        onDelete: () => void run(() => store.getState().deleteSession(id), texts.deleteFailed),
      });
    },
    handleWorkspaceLongPress(workspace: HeldWorkspace) {
      if (!busy) showWorkspaceMenu(workspace, (patch) => void mark(workspace.path, patch));
    },
    toggleWorkspaceFold(path: string, folded: boolean) {
      failures.clear();
      void mark(path, { folded: !folded });
    },
  };
}
