import type { ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import { useOrvoStore } from '../shell/app-core';
import { ModelSheet } from './ModelSheet';
import { ThinkingChoice } from './ThinkingChoice';

interface HomeModelSheetProps {
  readonly open: boolean;
  readonly onClose: () => void;
}

/** With which model and thinking level the next session of the workspace starts. The home page shows what comes of a choice. */
export function HomeModelSheet({ open, onClose }: HomeModelSheetProps) {
  const { model, thinkingLevel, status } = useOrvoStore(({ homeDefault }) => homeDefault);
  const chooseModel = useOrvoStore((state) => state.chooseHomeModel);
  const chooseThinking = useOrvoStore((state) => state.chooseHomeThinking);
  const take = (picked: ModelSelection) => {
    onClose();
    void chooseModel(picked);
  };
  return (
    <ModelSheet open={open} onClose={onClose} chosen={model} onChoose={take}>
      <ThinkingChoice
        model={model}
        current={thinkingLevel}
        disabled={status === 'loading'}
        onChoose={(level) => void chooseThinking(level)}
      />
    </ModelSheet>
  );
}
