import { memo } from 'react';
import { View } from 'react-native';
import type { TaskSpawnRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Icon } from '../../ui/Icon';
import { Text } from '../../ui/Text';
import { formatTokenCount } from '../formats';
import { Mono } from '../Mono';
import { Spinning } from '../motions';
import { rowTexts as texts } from '../texts';

/** The headline over the helpers that one call has set to work. */
export const TaskSpawnRow = memo(function TaskSpawnRow({ row }: { readonly row: Row }) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const { status, title, count, totalCalls, totalTokens } = row;
  return (
    <View style={styles.headline}>
      <View style={styles.head}>
        {status === 'running' ? (
          <Spinning>
            <Icon name="loader" size={15} color={colors.accent} />
          </Spinning>
        ) : (
          <Icon name={status === 'error' ? 'alert-circle' : 'git-branch'} size={15} color={status === 'error' ? ink.danger : ink.faint} />
        )}
        <Text variant="label" numberOfLines={1} style={styles.title}>
          {title}
        </Text>
      </View>
      {count > 0 && <Mono>{`${texts.totalCalls(totalCalls)}${totalTokens > 0 ? ` · ${formatTokenCount(totalTokens)}` : ''}`}</Mono>}
    </View>
  );
});

const useStyles = makeStyles(({ size, spacing }) => ({
  // The totals go below a title that leaves them no room.
  headline: {
    minHeight: size.touchMin,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    justifyContent: 'flex-end',
    columnGap: spacing.sm,
    paddingHorizontal: 14,
  },
  head: { flexGrow: 1, maxWidth: '100%', flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  title: { flexShrink: 1 },
}));
