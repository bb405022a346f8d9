import { entryOf } from '../../../../lib/records';
import { deviceCopy } from '../../../features/control-plane/core/copy/copy';
import { useRead } from '../../page-work/use-read';
import { useOrvoStore } from '../../shell/app-core';
import { usePreparationNotice } from '../../status/use-preparation-notice';
import { conversationTexts as texts } from '../texts';
import { previewRows } from './preview-rows';
import { useOpenSession } from './use-open-session';
import { useSessionRows } from './use-session-rows';

const WAITING_SHOWS_AFTER_MS = 200;
const NONE: ReturnType<typeof previewRows> = [];

/** What there is to show of a session, and why there is nothing. */
export function useSessionContent(id: string, quiet: boolean) {
  const { copied, settled, live } = useOpenSession(id, quiet);
  const connected = useOrvoStore((state) => state.connectionState === 'connected');
  const conversation = useOrvoStore(({ conversations }) => conversations.find((row) => row.id === id));
  const isDeleted = useOrvoStore(({ goneSessionIds }) => goneSessionIds.has(id));
  const isListWhole = useOrvoStore((state) => state.conversations.length > 0 && !state.hasMoreConversations);
  const known = useSessionRows(id);
  const loadWorkHistory = useOrvoStore((state) => state.loadWorkHistory);
  const { data: history } = useRead(loadWorkHistory, quiet);
  /** The beginnings of its messages, from before. */
  const kept = entryOf(history?.sessions ?? {}, id);

  const isNothing = settled && known.length === 0 && kept === undefined;
  /** Only the computer can say that there is no such session. */
  const isGone = conversation === undefined && (isDeleted || (connected && isNothing && isListWhole));
  /** Without the computer the phone may have nothing of a session. */
  const isUnknownHere = !connected && !isGone && live && conversation === undefined && isNothing;
  const isLost = usePreparationNotice(isUnknownHere, { scopeKey: id });
  const beginnings = known.length > 0 || kept === undefined || isGone ? NONE : previewRows(kept);
  // A whole copy, or a quick computer, would take their place a moment later.
  const showsBeginnings = usePreparationNotice(copied && beginnings.length > 0, { delayMs: WAITING_SHOWS_AFTER_MS, scopeKey: id });
  const rows = showsBeginnings ? beginnings : known;
  const isAwaited = known.length === 0 && beginnings.length === 0 && !isGone && !isUnknownHere && !(settled && connected);

  const isUnknown = conversation === undefined && !settled;
  const untitled = isUnknown ? '' : quiet ? deviceCopy().workHistory.unnamed : texts.newSession;
  return {
    title: conversation?.title || kept?.title || untitled,
    directory: conversation?.directory ?? '',
    rows,
    live,
    isRunning: conversation?.status === 'running',
    isGone,
    /** Why there is nothing to show; null when there is, or may be. */
    missing: isGone ? texts.gone : isLost ? texts.missingHere : null,
    isWaiting: usePreparationNotice(isAwaited, { delayMs: WAITING_SHOWS_AFTER_MS, scopeKey: id }),
    /** The phone has kept nothing of it, and the computer cannot be asked. */
    isOutOfReach: usePreparationNotice(isAwaited && !connected, { scopeKey: id }),
  };
}
