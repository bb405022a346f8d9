/*
 * Lists the sample rows of a conversation, then the tool groups among them once more under each of
 * four styles. A tool group is thus seen five times: once as the surroundings have it, and once
 * for each style that `ToolGroupStyleInForce` sets for the rows inside it.
 */
import { ScrollView, View } from 'react-native';
import { RowView, type RowHandlers } from '../../src/components/conversation-rows/RowView';
import { ToolGroupStyleInForce } from '../../src/components/conversation-rows/tools/use-tool-group-style';
import { Text } from '../../src/components/ui/Text';
import { makeStyles } from '../../src/theme/make-styles';
import { sampleRows } from './sample-rows';

const nothing = () => undefined;
/**
 * Leads nowhere, except for the stopping of a subagent. The rows of the second part get no
 * handlers at all.
 */
const handlers: RowHandlers = {
  onQueryUnknown: nothing,
  onRetryFailed: nothing,
  onLongPressRow: nothing,
  onRetryError: nothing,
  onRecharge: nothing,
  onOpenArchive: nothing,
  onRecallHeld: nothing,
  // Always refused, so that one can see what a row does when the stopping fails.
  onStopSubagent: () => Promise.reject(new Error('refused')),
};

/** Every kind of row, standing still. */
export function Rows() {
  const styles = useStyles();
  return (
    <ScrollView style={styles.page} contentContainerStyle={styles.content}>
      {sampleRows.map((row) => (
        <RowView key={row.id} row={row} handlers={handlers} />
      ))}
      {(['count', 'icons', 'grouped', 'recent'] as const).map((style) => (
        <View key={style}>
          <Text variant="tiny" tone="faint">
            {style}
          </Text>
          <ToolGroupStyleInForce value={style}>
            {sampleRows
              .filter(({ kind }) => kind === 'tool-group')
              .map((row) => (
                <RowView key={row.id} row={row} />
              ))}
          </ToolGroupStyleInForce>
        </View>
      ))}
    </ScrollView>
  );
}

/**
 * The gap separates the single rows and the blocks of the styles alike, as both are direct
 * children of the scroll view.
 */
const useStyles = makeStyles(({ colors, spacing }) => ({
  page: { flex: 1, backgroundColor: colors.bgBase },
  content: { padding: spacing.md, gap: spacing.md },
}));
