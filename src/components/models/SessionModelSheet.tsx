import { useState } from 'react';
import { isAbort } from '../../../lib/coded-error';
import type { ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import { failureText } from '../../features/control-plane/account/model/failure-text';
import { useCore } from '../shell/app-core';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { ModelSheet } from './ModelSheet';
import { modelTexts as texts } from './texts';

interface SessionModelSheetProps {
  readonly sessionId: string;
  readonly model: ModelSelection | null;
  readonly open: boolean;
  readonly onClose: () => void;
  /** Hears why a choice did not become true. */
  readonly onFailure: (text: string) => void;
}

/** With which model a session goes on. */
export function SessionModelSheet({ sessionId, model, open, onClose, onFailure }: SessionModelSheetProps) {
  const { store } = useCore();
  const [isSwitching, setSwitching] = useState(false);
  useChatStatusNotice(isSwitching ? { kind: 'progress', text: texts.switching } : null, {
    surface: 'model-switching',
    sessionId,
    active: open,
  });

  const choose = async (picked: ModelSelection) => {
    const { connectionState, chooseSessionModel } = store.getState();
    if (connectionState !== 'connected') {
      onFailure(texts.notConnected);
      return;
    }
    onClose();
    setSwitching(true);
    try {
      await chooseSessionModel(sessionId, picked);
    } catch (error) {
      if (!isAbort(error)) onFailure(failureText(error, texts.tryAgain));
    }
    setSwitching(false);
  };
  return <ModelSheet open={open} onClose={onClose} chosen={model} busy={isSwitching} onChoose={(picked) => void choose(picked)} />;
}
