import { deviceCopy } from '../../features/control-plane/core/copy/copy';
import { OUTBOX_UNREADABLE } from '../../features/control-plane/prompts/model/outbox-entry';
import { useOrvoStore } from '../shell/app-core';
import type { ChatStatusNotice } from '../status/chat-status-registry';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { usePreparationNotice } from '../status/use-preparation-notice';
import { composerTexts as texts, voiceTexts } from './texts';

interface ComposerNotices {
  /** Whose notices they are: those of another draft never show. */
  readonly scope: string;
  readonly enabled: boolean;
  readonly isPreparing: boolean;
  /** Speech is on its way to become text. */
  readonly isWritingDown: boolean;
  readonly error: string;
  /** Names of the files without which the rest can be sent. */
  readonly holdingUp: readonly string[];
  readonly sendRest: () => void;
  readonly clearError: () => void;
  /** A file went through the paid pool. */
  readonly isPaid: boolean;
  readonly clearPaid: () => void;
}

/** Nothing can be sent before it is dealt with; or it answers what the user has just done. */
const ABOVE_OTHER_ERRORS = 105;
const ANSWERS_MS = 5000;

/** Says why something failed, and what takes long. */
export function useComposerNotices(notices: ComposerNotices): void {
  const { scope, enabled, isPreparing, isWritingDown, error, holdingUp, sendRest, clearError, isPaid, clearPaid } = notices;
  const surface = { sessionId: scope, active: enabled };
  const isSlow = usePreparationNotice(isPreparing, { enabled, scopeKey: scope });
  const progress = isWritingDown ? voiceTexts.writing : isSlow ? texts.preparing : null;
  useChatStatusNotice(progress === null ? null : { kind: 'progress', text: progress }, { surface: 'composer-preparation', ...surface });
  const { relayReceipt, heavy } = deviceCopy();
  const { close } = relayReceipt;
  const paid: ChatStatusNotice = { kind: 'info', text: heavy.staged, actions: [{ label: heavy.close, onPress: clearPaid, closes: true }] };
  useChatStatusNotice(isPaid ? paid : null, { surface: 'composer-heavy-attachment', ...surface });
  const mendOutbox = useOrvoStore((state) => state.mendOutbox);
  const readAgain = () => {
    clearError();
    void mendOutbox();
  };
  const isOld = usePreparationNotice(error !== '', { delayMs: ANSWERS_MS, enabled, scopeKey: `${scope} ${error}` });
  const notice: ChatStatusNotice =
    error === OUTBOX_UNREADABLE
      ? {
          kind: 'error',
          priority: ABOVE_OTHER_ERRORS,
          text: error,
          details: texts.readAgainDetails,
          actions: [{ label: texts.readAgain, onPress: readAgain }],
        }
      : {
          kind: 'error',
          ...(!isOld && { priority: ABOVE_OTHER_ERRORS }),
          text: error,
          ...(holdingUp.length > 0 && { details: texts.sendRestDetails(holdingUp) }),
          actions: [
            ...(holdingUp.length > 0 ? [{ label: texts.sendRest, onPress: sendRest }] : []),
            { label: close, onPress: clearError, closes: true },
          ],
        };
  useChatStatusNotice(error === '' ? null : notice, { surface: 'composer-error', ...surface });
}
