import { memo } from 'react';
import { View } from 'react-native';
import type { CompactionSummaryRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Icon } from '../../ui/Icon';
import { Pressable } from '../../ui/Pressable';
import { Text } from '../../ui/Text';
import { formatTokenCount } from '../formats';
import { SideBar } from '../RowPlates';
import { rowTexts as texts } from '../texts';
import { useUnfolding } from '../use-unfolding';
import { ArchiveLink, type OpenArchive } from './ArchiveLink';

interface CompactionSummaryRowProps {
  readonly row: Row;
  readonly onOpenArchive?: OpenArchive | undefined;
}

/** What the assistant remembers instead of the older messages. */
export const CompactionSummaryRow = memo(function CompactionSummaryRow({ row, onOpenArchive }: CompactionSummaryRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [expanded, toggle] = useUnfolding(row.id);
  const { summary, tokensBefore = 0, compactionId } = row;
  return (
    <SideBar style={styles.bar}>
      <Pressable role="button" aria-label={texts.summarySpoken(summary)} aria-expanded={expanded} onPress={toggle} style={styles.target}>
        <View style={styles.head}>
          <Icon name="minimize-2" size={14} color={colors.text2} />
          <Text variant="label" tone="quiet" style={styles.title}>
            {texts.summary}
          </Text>
          {tokensBefore !== 0 && (
            <Text variant="caption" tone="faint">
              {texts.before(formatTokenCount(tokensBefore))}
            </Text>
          )}
        </View>
        {summary !== '' && (
          <Text variant="line" tone="quiet" {...(expanded ? {} : { numberOfLines: 3 })}>
            {summary}
          </Text>
        )}
      </Pressable>
      <ArchiveLink compactionId={compactionId} onOpenArchive={onOpenArchive} />
    </SideBar>
  );
});

const useStyles = makeStyles(({ size, spacing }) => ({
  bar: { paddingVertical: 0 },
  target: { minHeight: size.touchMin, justifyContent: 'center', gap: spacing.xs, paddingVertical: 10 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: spacing.sm },
  title: { fontWeight: '700' },
}));
