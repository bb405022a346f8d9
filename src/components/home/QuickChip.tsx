import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Chip } from '../ui/Chip';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';

interface QuickChipProps {
  readonly icon: IconName;
  readonly label: string;
  readonly spoken: string;
  /** What it stands for is being looked up. */
  readonly busy?: boolean;
  readonly accent?: boolean;
  readonly onPress: () => void;
}

/** One choice for the next session, and the way to change it. */
export function QuickChip({ icon, label, spoken, busy = false, accent = false, onPress }: QuickChipProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  return (
    <Chip aria-label={spoken} aria-busy={busy} onPress={onPress} look={styles.chip} style={[styles.target, useIsRoomy() && styles.beside]}>
      {busy ? <Spinner size={16} color={ink.faint} /> : <Icon name={icon} size={16} color={accent ? colors.accentBright : colors.text2} />}
      <Text variant="label" tone={busy ? 'faint' : 'plain'} numberOfLines={1} style={styles.label}>
        {label}
      </Text>
    </Chip>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  target: { minWidth: 0 },
  // As wide as its neighbour.
  beside: { flexGrow: 1, flexShrink: 1, flexBasis: 0 },
  chip: { paddingVertical: spacing.xs },
  label: { flexShrink: 1 },
}));
