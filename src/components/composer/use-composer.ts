import { useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { useOrvoStore } from '../shell/app-core';
import type { EditorProps } from './composer-editor';
import type { OnSend } from './send-draft';
import { composerTexts as texts } from './texts';
import { useComposerEditor, type DraftProps } from './use-composer-editor';
import { useComposerNotices } from './use-composer-notices';
import { useVoice } from './voice/use-voice';

export interface ComposerWork extends DraftProps {
  /** Orvo is answering: what is sent waits for the end. */
  readonly busy: boolean;
  readonly disabled?: boolean;
  /** A function is asked again at the press. */
  readonly sendDisabled?: boolean | (() => boolean);
  readonly onSend: OnSend;
  /** Takes the texts of errors in place of the notice. */
  readonly onError?: (text: string) => void;
}

export interface ComposerPlace {
  /** Its page is in front. */
  readonly focused: boolean;
  /** Nothing covers the page: notices may show. */
  readonly enabled: boolean;
}

interface Failure {
  readonly scope: string;
  readonly text: string;
  readonly isOffline: boolean;
  /** Names of the files without which the rest can go. */
  readonly holdingUp: readonly string[];
}

/** The draft of a composer: what is in it, how it is sent, and what went wrong with it. */
export function useComposer(work: ComposerWork & ComposerPlace) {
  const { busy, disabled = false, sendDisabled = false, onSend, onError, enabled, ...draft } = work;
  const isOffline = useOrvoStore(({ networkType }) => networkType === 'none');
  const [failure, setFailure] = useState<Failure>({ scope: '', text: '', isOffline: false, holdingUp: [] });
  const report: EditorProps['report'] = (text, holdingUp = []) => {
    setFailure({ scope, text, isOffline, holdingUp: holdingUp.map(({ name }) => name) });
  };
  const clearError = () => {
    report('');
  };
  const { progress, send, context, scope, ...desk } = useComposerEditor({ ...draft, report: onError ?? report });
  // What failed for want of a network says so no longer once there is one.
  if (failure.isOffline && !isOffline) clearError();
  const voice = useVoice(desk.editor, context, draft.focused);
  const isWritingDown = useStore(voice.store, ({ phase }) => phase === 'transcribing');
  const { sending, ...shown } = useStore(
    desk.editor.store,
    useShallow((state) => ({
      hasText: /\S/.test(state.text),
      attachments: state.attachments,
      sending: state.sending,
      isLoading: state.loading,
      isShown: state.scope === scope,
    })),
  );
  const { shares, isPaid } = useStore(progress);

  const hasContent = shown.hasText || shown.attachments.length > 0;
  const isReady = !disabled && sending === 'no' && shown.isShown && hasContent;
  const maySend = () => !(typeof sendDisabled === 'function' ? sendDisabled() : sendDisabled);
  /** `partly`: files that cannot go now stay here. */
  const press = (partly = false) => {
    if (!isReady || !maySend()) return;
    clearError();
    void send(onSend, partly);
  };
  useComposerNotices({
    scope,
    enabled,
    isPreparing: sending === 'preparing',
    isWritingDown,
    error: failure.scope === scope ? failure.text : '',
    holdingUp: failure.holdingUp,
    sendRest() {
      press(true);
    },
    clearError,
    isPaid,
    clearPaid() {
      progress.setState({ isPaid: false });
    },
  });
  return {
    ...desk,
    ...shown,
    scope,
    voice,
    /** How much of each file is on its way. */
    shares,
    clearError,
    isSending: sending !== 'no',
    sendButton: {
      label: busy ? texts.sendQueued : texts.send,
      enabled: isReady && maySend(),
      sending: sending !== 'no',
      onPress() {
        press();
      },
    },
  };
}
