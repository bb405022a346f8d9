import { useState } from 'react';
import { isAbort } from '../../../lib/coded-error';
import type { ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import { failureText, failureSentence } from '../../features/control-plane/core/failure-text';
import type { DraftSelection } from '../../features/control-plane/prompts/model/draft-selection';
import { useOrvoStore } from '../shell/app-core';
import { useChatStatusNotice } from '../status/use-chat-status-notice';
import { ModelSheet } from './ModelSheet';
import { modelTexts as texts } from './texts';
import { ThinkingChoice } from './ThinkingChoice';
import { useSessionCapabilities } from './use-session-capabilities';

interface SessionModelSheetProps extends DraftSelection {
  readonly sessionId: string;
  readonly open: boolean;
  readonly onClose: () => void;
  /** Hears why a choice did not become true. */
  readonly onFailure: (text: string) => void;
}

/** With which model and thinking level a session goes on. */
export function SessionModelSheet({ sessionId, model, thinkingLevel, open, onClose, onFailure }: SessionModelSheetProps) {
  const chooseModel = useOrvoStore((state) => state.chooseSessionModel);
  const chooseThinking = useOrvoStore((state) => state.chooseSessionThinking);
  const isConnected = useOrvoStore((state) => state.connectionState === 'connected');
  const { runtime, context } = useSessionCapabilities(sessionId, model, open);
  const [isSwitching, setSwitching] = useState(false);
  useChatStatusNotice(isSwitching ? { kind: 'progress', text: texts.switching } : null, {
    surface: 'model-switching',
    sessionId,
    active: open,
  });

  const takeModel = async (picked: ModelSelection) => {
    if (!isConnected) {
      onFailure(texts.notConnected);
      return;
    }
    onClose();
    setSwitching(true);
    try {
      await chooseModel(sessionId, picked);
    } catch (error) {
      if (!isAbort(error)) onFailure(failureText(error, texts.tryAgain));
    }
    setSwitching(false);
  };
  const takeThinking = async (level: string) => {
    try {
      await chooseThinking(sessionId, level);
    } catch (error) {
      if (!isAbort(error)) onFailure(failureSentence(error, texts.thinkingFailed(failureText(error, texts.tryAgain))));
    }
  };
  return (
    <ModelSheet
      open={open}
      onClose={onClose}
      subtitle={context}
      chosen={model}
      busy={isSwitching}
      onChoose={(picked) => void takeModel(picked)}
    >
      <ThinkingChoice
        sessionId={sessionId}
        model={model}
        runtime={runtime}
        current={thinkingLevel ?? null}
        disabled={!isConnected}
        onChoose={(level) => void takeThinking(level)}
      />
    </ModelSheet>
  );
}
