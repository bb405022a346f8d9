import { useIsFocused } from 'expo-router';
import { useEffect } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { entryOf } from '../../../../lib/records';
import { deviceCopy } from '../../../features/control-plane/core/copy/copy';
import { stopControlVisible } from '../../../features/control-plane/prompts/model/stop-episode';
import type { OnSend } from '../../composer/send-draft';
import { useRead } from '../../page-work/use-read';
import { useOrvoStore, useAppViewPool, useCore } from '../../shell/app-core';
import { useChatStatusNotice } from '../../status/use-chat-status-notice';
import { usePreparationNotice } from '../../status/use-preparation-notice';
import { conversationTexts as texts } from '../texts';
import { previewRows } from './preview-rows';
import { sendInSession, sessionDraft } from './send-in-session';
import { sessionNotice } from './session-notice';
import { useOpenSession } from './use-open-session';
import { useSessionActions } from './use-session-actions';
import { useSessionRows } from './use-session-rows';
import { useSessionSelection } from './use-session-selection';
import { useSessionSync } from './use-session-sync';

const WAITING_SHOWS_AFTER_MS = 200;

/** What the page of a session shows and does, and the one line above it that says what is the matter. */
export function useSessionPage(id: string, quiet: boolean) {
  const { store } = useCore();
  const focused = useIsFocused();
  const active = useAppViewPool((pool) => pool.activeId === null) && focused;
  const { settled, live } = useOpenSession(id, quiet);
  const copy = deviceCopy();

  const conversation = useOrvoStore(({ conversations }) => conversations.find((row) => row.id === id));
  const directory = conversation?.directory ?? '';
  const vcs = useOrvoStore(({ vcsByWorkspace }) => entryOf(vcsByWorkspace, directory));
  const probeVcs = useOrvoStore((state) => state.probeWorkspaceVcs);
  const connected = useOrvoStore((state) => state.connectionState === 'connected');
  useEffect(() => {
    if (directory !== '' && live) void probeVcs(directory);
  }, [directory, live, connected, probeVcs]);

  const known = useSessionRows(id);
  const kept = entryOf(
    useRead(
      useOrvoStore((state) => state.loadWorkHistory),
      quiet,
    ).data?.sessions ?? {},
    id,
  );
  const isDeleted = useOrvoStore(({ goneSessionIds }) => goneSessionIds.has(id));
  const isListWhole = useOrvoStore((state) => state.conversations.length > 0 && !state.hasMoreConversations);
  const isNothing = settled && known.length === 0 && kept === undefined;
  /** Only the computer can say that there is no such session. */
  const isGone = conversation === undefined && (isDeleted || (connected && isNothing && isListWhole));
  const rows = known.length > 0 || kept === undefined || isGone ? known : previewRows(kept);
  const isAtWork = useOrvoStore((state) => state.activeSessionId === id && state.activeTailStatus !== null);
  const isLoadingOlder = useOrvoStore(({ loadingOlderBySession }) => entryOf(loadingOlderBySession, id) === true);
  const draft = useOrvoStore(useShallow((state) => sessionDraft(state, id)));
  const { selection, restore } = useSessionSelection(id, draft);

  const draftId = draft === null ? id : JSON.stringify([draft.ownerKey, draft.key]);
  const notices = useChatStatusNotice(null, { surface: 'conversation-action', sessionId: draftId, active });
  const { handlers, sheets, fail } = useSessionActions(id, rows, notices);
  const stops = useOrvoStore(({ stopRequestsBySessionId }) => entryOf(stopRequestsBySessionId, id) ?? 0);
  const stopEpisode = useOrvoStore(({ stopEpisodeBySessionId }) => entryOf(stopEpisodeBySessionId, id));
  const stopGeneration = useOrvoStore((state) => state.stopGeneration);
  /** Without the computer the phone may have nothing of a session. */
  const isUnknownHere = !connected && !isGone && live && conversation === undefined && isNothing;
  const sync = useSessionSync(id, fail, notices.clear);
  const failure = useOrvoStore(({ activeSessionId, notice }) =>
    activeSessionId === id && notice?.source === 'conversation' ? notice.text : null,
  );
  const facts = { rows, isGone, isLoadingOlder, failure: connected ? failure : null };
  useChatStatusNotice(sessionNotice(facts, { ...handlers, onSync: sync.onPress }, copy), {
    surface: 'conversation',
    sessionId: id,
    active,
  });
  const isLost = usePreparationNotice(isUnknownHere, { scopeKey: id });

  const isAwaited = rows.length === 0 && !isGone && !isUnknownHere && !(settled && connected);

  const isUnknown = conversation === undefined && !settled;
  const untitled = isUnknown ? '' : quiet ? copy.workHistory.unnamed : texts.newSession;

  const send: OnSend = (text, attachments, handoff) =>
    sendInSession(store.getState(), { text, attachments, handoff }, { sessionId: id, context: draft, selection, isFocused: focused });
  return {
    title: conversation?.title || kept?.title || untitled,
    vcs,
    sync,
    rows,
    isLoadingOlder,
    isAtWork,
    isBusy: isAtWork || conversation?.status === 'running',
    /** Why there is nothing to show; null when there is, or may be. */
    missing: isGone ? texts.gone : isLost ? texts.missingHere : null,
    isWaiting: usePreparationNotice(isAwaited, { delayMs: WAITING_SHOWS_AFTER_MS, scopeKey: id }),
    /** The phone has kept nothing of it, and the computer cannot be asked. */
    isOutOfReach: usePreparationNotice(isAwaited && !connected, { scopeKey: id }),
    handlers,
    sheets,
    asks: { active, notices, onFailure: fail },
    stop: {
      isActive: stopControlVisible(stopEpisode, stops),
      isOnItsWay: stops > 0 || stopEpisode?.phase === 'settling',
      // Twice: what goes on, and what would follow.
      isDisabled: stops >= 2,
      press() {
        if (!notices.isCurrent()) return;
        notices.clear();
        void stopGeneration(id, fail);
      },
    },
    draft,
    selection,
    restore,
    send,
  };
}
