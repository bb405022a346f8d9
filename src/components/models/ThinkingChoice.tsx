import { View } from 'react-native';
import { isSameModel } from '../../../shared/agent-contract/home-defaults';
import type { ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import { resolveThinkingCapabilities } from '../../../shared/agent-contract/runtime-capabilities';
import { useOrvoStore } from '../shell/app-core';
import { Text } from '../ui/Text';
import { modelTexts as texts } from './texts';
import { ThinkingSlider } from './ThinkingSlider';

interface ThinkingChoiceProps {
  readonly model: ModelSelection | null;
  readonly current: string | null;
  /** The session that the model runs in, and what the computer says of it. */
  readonly sessionId?: string;
  readonly runtime?: unknown;
  readonly disabled: boolean;
  readonly onChoose: (level: string) => void;
}

/** The thinking levels of a model, as far as they are known. A model that cannot think has none to choose. */
export function ThinkingChoice({ model, current, sessionId, runtime, disabled, onChoose }: ThinkingChoiceProps) {
  const definition = useOrvoStore(({ agentCatalog }) => agentCatalog?.models.find((one) => isSameModel(one, model)));
  const { source, levels } = resolveThinkingCapabilities({ sessionId, model, runtime, definition });
  if (source === 'unknown')
    return (
      <View style={{ minHeight: 48, justifyContent: 'center' }}>
        <Text variant="label" tone="quiet">
          {texts.thinkingUnsure}
        </Text>
      </View>
    );
  if (levels.every((level) => level === 'off')) return null;
  return (
    <ThinkingSlider
      key={JSON.stringify([model, levels])}
      levels={levels}
      current={current ?? 'max'}
      disabled={disabled}
      onChoose={onChoose}
    />
  );
}
