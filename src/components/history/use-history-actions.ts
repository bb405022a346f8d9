import { useEffect, useState } from 'react';
import { failureText, failureSentence } from '../../features/control-plane/core/failure-text';
import type { Conversation } from '../../features/control-plane/sessions/model/state/conversation';
import type { WorkspaceMetaPatch } from '../../features/control-plane/sessions/workspaces';
import { clock } from '../../platform/clock';
import { showDialog } from '../../platform/dialog';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import type { HeldWorkspace } from './HistoryRow';
import { historyTexts as texts } from './texts';

const cancel = { text: texts.cancel, style: 'cancel' } as const;

const SLIDE_MS = 300;

/** What the user can do with sessions and workspaces. What fails is said above the list; nothing is tried again by itself. */
export function useHistoryActions(active: boolean) {
  const { store } = useCore();
  const [busy, setBusy] = useState(false);
  const [renaming, setRenaming] = useState<Conversation | null>(null);
  const [isOutdated, setOutdated] = useState(false);
  const failures = useChatStatusNotice(null, { surface: 'history-action', active });

  // What happens in a session tells the list nothing of its time. Nothing is asked while the drawer slides in.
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

  const confirmDelete = ({ id, title }: Conversation) => {
    const deleteIt = () => void run(() => store.getState().deleteSession(id), texts.deleteFailed);
    showDialog({
      title: texts.deleteTitle,
      message: texts.deleteQuestion(title || texts.unnamed),
      buttons: [cancel, { text: texts.delete, style: 'destructive', onPress: deleteIt }],
    });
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
      const { id, title } = conversation;
      const { pinnedSessionIds, togglePinnedSession } = store.getState();
      showDialog({
        title: title || texts.unnamed,
        dismissable: true,
        buttons: [
          { text: pinnedSessionIds.has(id) ? texts.unpin : texts.pin, onPress: () => void togglePinnedSession(id) },
          {
            text: texts.rename,
            onPress() {
              setRenaming(conversation);
            },
          },
          {
            text: texts.delete,
            style: 'destructive',
            onPress() {
              confirmDelete(conversation);
            },
          },
          cancel,
        ],
      });
    },
    handleWorkspaceLongPress({ path, name, pinned, isCurrent }: HeldWorkspace) {
      if (busy) return;
      const remove = { text: texts.removeWorkspace, style: 'destructive', onPress: () => void mark(path, { removed: true }) } as const;
      showDialog({
        title: name,
        message: path,
        dismissable: true,
        buttons: [
          {
            text: pinned ? texts.unpin : texts.pinWorkspace,
            onPress: () => void mark(path, { pinned: pinned ? null : clock.wall() }),
          },
          // The current one is listed in any case.
          ...(isCurrent ? [] : [remove]),
          cancel,
        ],
      });
    },
    toggleWorkspaceFold(path: string, folded: boolean) {
      failures.clear();
      void mark(path, { folded: !folded });
    },
  };
}
