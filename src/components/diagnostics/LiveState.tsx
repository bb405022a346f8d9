import { View } from 'react-native';
import type { TransportDiagnosticNumbers } from '../../features/control-plane/diagnostics/model/report-numbers';
import type { ChannelFacts } from '../../features/control-plane/diagnostics/transport-diagnostics';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { BUILD_STAMP } from '../shell/open';
import { Text } from '../ui/Text';
import { liveRows } from './live-words';
import { pageTexts as texts } from './page-texts';
import { Panel } from './Panel';

interface LiveStateProps {
  readonly channel: ChannelFacts | null;
  readonly numbers: TransportDiagnosticNumbers;
}

export function LiveState({ channel, numbers }: LiveStateProps) {
  const styles = useStyles();
  // One text, so that only what is seen here draws it anew.
  const shown = useOrvoStore((state) => JSON.stringify(liveRows(state, channel, numbers, BUILD_STAMP)));
  const rows = JSON.parse(shown) as ReturnType<typeof liveRows>;
  return (
    <Panel title={texts.live}>
      <View>
        {rows.map(([name, value]) => (
          <View key={name} style={styles.row}>
            <Text variant="caption" tone="quiet">
              {name}
            </Text>
            <Text variant="caption" numberOfLines={2} style={styles.value}>
              {value}
            </Text>
          </View>
        ))}
      </View>
    </Panel>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  row: { minHeight: 25, flexDirection: 'row', flexWrap: 'wrap', columnGap: spacing.lg, paddingVertical: spacing.xs },
  value: { flexGrow: 1, flexShrink: 1, textAlign: 'right', fontVariant: ['tabular-nums'] },
}));
