import { useIsFocused } from 'expo-router';
import { useShallow } from 'zustand/react/shallow';
import { entryOf } from '../../../../lib/records';
import { deviceCopy } from '../../../features/control-plane/core/copy/copy';
import { sessionDraft } from '../../../features/control-plane/prompts/model/session-draft';
import type { OnSend } from '../../composer/send-draft';
import { useOrvoStore, useAppViewPool, useCore } from '../../shell/app-core';
import { useChatStatusNotice } from '../../status/use-chat-status-notice';
import { useVersionControl } from '../../workspace/use-version-control';
import { sendInSession } from './send-in-session';
import { sessionNotice } from './session-notice';
import { useSessionActions } from './use-session-actions';
import { useSessionContent } from './use-session-content';
import { useSessionSelection } from './use-session-selection';
import { useSessionStop } from './use-session-stop';
import { useSessionSync } from './use-session-sync';

/** What the page of a session shows and does, and the one line above it that says what is the matter. */
export function useSessionPage(id: string, quiet: boolean) {
  const { store } = useCore();
  const focused = useIsFocused();
  const active = useAppViewPool((pool) => pool.activeId === null) && focused;
  const content = useSessionContent(id, quiet);
  const { rows, isGone } = content;
  const isAtWork = useOrvoStore((state) => state.activeSessionId === id && state.activeTailStatus !== null);
  const isLoadingOlder = useOrvoStore(({ loadingOlderBySession }) => entryOf(loadingOlderBySession, id) === true);

  const draft = useOrvoStore(useShallow((state) => sessionDraft(state, id)));
  const { selection, restore } = useSessionSelection(id, draft);
  const send: OnSend = (text, attachments, handoff) =>
    sendInSession(store.getState(), { text, attachments, handoff }, { sessionId: id, context: draft, selection, isFocused: focused });

  const draftId = draft === null ? id : JSON.stringify([draft.ownerKey, draft.key]);
  const notices = useChatStatusNotice(null, { surface: 'conversation-action', sessionId: draftId, active });
  const { handlers, sheets, fail } = useSessionActions(id, rows, notices);
  const sync = useSessionSync(id, fail, notices.clear);
  const failure = useOrvoStore(({ activeSessionId, connectionState, notice }) =>
    connectionState === 'connected' && activeSessionId === id && notice?.source === 'conversation' ? notice.text : null,
  );
  useChatStatusNotice(sessionNotice({ rows, isGone, isLoadingOlder, failure }, { ...handlers, onSync: sync.onPress }, deviceCopy()), {
    surface: 'conversation',
    sessionId: id,
    active,
  });
  return {
    ...content,
    vcs: useVersionControl(content.directory, content.live),
    sync,
    isLoadingOlder,
    isAtWork,
    isBusy: isAtWork || content.isRunning,
    handlers,
    sheets,
    asks: { active, notices, onFailure: fail },
    stop: useSessionStop(id, notices, fail),
    draft,
    selection,
    restore,
    send,
  };
}
