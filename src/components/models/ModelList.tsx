import { FlatList, View } from 'react-native';
import { entryOf } from '../../../lib/records';
import { isSameModel } from '../../../shared/agent-contract/home-defaults';
import type { AgentCatalog } from '../../features/control-plane/core/state';
import { makeStyles } from '../../theme/make-styles';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { Text } from '../ui/Text';
import { modelLines, usableModels, type ModelQuery } from './model-list';
import { ModelRow, type ModelRowProps } from './ModelRow';
import { ProviderRow } from './ProviderRow';
import { modelTexts as texts } from './texts';
import { useModelSpeeds } from './use-model-speeds';

interface ModelListProps extends Pick<ModelRowProps, 'disabled' | 'onChoose'> {
  readonly catalog: AgentCatalog;
  readonly query: ModelQuery;
  readonly onFold: (opened: ReadonlyMap<string, boolean>) => void;
}

/** The models that fit. The sheet around it stays where it is while somebody writes: the list ends above the keyboard. */
export function ModelList({ catalog, query, disabled, onFold, onChoose }: ModelListProps) {
  const styles = useStyles();
  const { host, onLayout, keyboardBottom } = useKeyboardDock(0);
  const speeds = useModelSpeeds();
  return (
    <View ref={host} onLayout={onLayout} style={styles.list}>
      <FlatList
        data={modelLines(catalog, query)}
        keyExtractor={({ key }) => key}
        keyboardShouldPersistTaps="handled"
        initialNumToRender={16}
        contentContainerStyle={{ paddingBottom: keyboardBottom + 32 }}
        ListEmptyComponent={
          <Text tone="quiet" style={styles.empty}>
            {usableModels(catalog).length > 0 ? texts.noMatch : texts.noProviders}
          </Text>
        }
        renderItem={({ item }) =>
          item.kind === 'provider' ? (
            <ProviderRow
              provider={item}
              onFold={() => {
                onFold(new Map(query.opened).set(item.id, !item.isOpen));
              }}
            />
          ) : (
            <ModelRow
              model={item.model}
              speed={entryOf(speeds, item.key)?.tpm}
              chosen={isSameModel(item.model, query.chosen)}
              disabled={disabled}
              onChoose={onChoose}
            />
          )
        }
      />
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  list: { flex: 1 },
  empty: { paddingHorizontal: spacing.xl, paddingVertical: spacing.xxl, textAlign: 'center' },
}));
