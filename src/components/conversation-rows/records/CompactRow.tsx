import { memo } from 'react';
import { View } from 'react-native';
import type { CompactRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Icon } from '../../ui/Icon';
import { formatTokenCount } from '../formats';
import { Mono } from '../Mono';
import { rowTexts as texts } from '../texts';
import { ArchiveLink, type OpenArchive } from './ArchiveLink';

/** Where the assistant's memory of the session was made shorter. */
export const CompactRow = memo(function CompactRow({
  row,
  onOpenArchive,
}: {
  readonly row: Row;
  readonly onOpenArchive?: OpenArchive | undefined;
}) {
  const styles = useStyles();
  const { ink } = useTheme();
  const { fromTokens, toTokens, compactionId } = row;
  return (
    <View>
      <View role="separator" aria-label={texts.compactedSpoken(fromTokens, toTokens)} style={styles.divider}>
        <View style={styles.rule} />
        <Icon name="minimize-2" size={12} color={ink.faint} />
        <Mono tiny>{texts.compacted(formatTokenCount(fromTokens), formatTokenCount(toTokens))}</Mono>
        <View style={styles.rule} />
      </View>
      <ArchiveLink centred compactionId={compactionId} onOpenArchive={onOpenArchive} />
    </View>
  );
});

const useStyles = makeStyles(({ colors }) => ({
  divider: { minHeight: 24, flexDirection: 'row', alignItems: 'center', gap: 6 },
  rule: { flex: 1, height: 1, backgroundColor: colors.hairline },
}));
