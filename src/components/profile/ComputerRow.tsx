import { View } from 'react-native';
import type { Computer } from '../../features/control-plane/account/model/computer';
import { clock } from '../../platform/clock';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { RowIcon } from '../ui/rows/RowIcon';
import { useRowStyles } from '../ui/rows/use-row-styles';
import { Spinner } from '../ui/Spinner';
import { StatusDot } from '../ui/StatusDot';
import { Text } from '../ui/Text';
import { getPlatformLabel, statusLabel } from './device-words';

interface ComputerRowProps {
  readonly computer: Computer;
  /** The phone is connected to it. */
  readonly selected: boolean;
  /** And hears from it at once. */
  readonly inStep: boolean;
  /** The computer that is being connected; until then no other can be chosen. */
  readonly switchingId: string | null;
  readonly onPress: () => void;
}

/** A computer that can be chosen, on a card of its own: the name is what people look for. */
export function ComputerRow({ computer, selected, inStep, switchingId, onPress }: ComputerRowProps) {
  const styles = useStyles();
  const rows = useRowStyles();
  const { colors } = useTheme();
  const switching = switchingId === computer.id;
  const away = computer.status === 'offline';
  const { text, online } = statusLabel(computer, { inStep, switching, now: clock.wall() });
  return (
    <Pressable
      role="button"
      aria-label={`${computer.name}，${text}`}
      aria-selected={selected}
      disabled={away}
      onPress={() => {
        if (switchingId === null) onPress();
      }}
      style={({ pressed }) => [
        styles.card,
        (selected || switching) && styles.marked,
        pressed && switchingId === null && styles.marked,
        away && rows.disabled,
      ]}
    >
      <RowIcon large accent={!away} name="monitor" />
      <View style={styles.words}>
        <Text variant="title" tone={selected ? 'accent' : 'plain'} numberOfLines={2}>
          {computer.name}
        </Text>
        <View style={styles.line}>
          <StatusDot tone={online ? 'ok' : 'quiet'} />
          <Text variant="caption" tone="quiet" style={styles.text}>
            {`${getPlatformLabel(computer.platform)} · ${text}`}
          </Text>
        </View>
      </View>
      {switching ? <Spinner /> : selected && <Icon name="check" color={colors.accentBright} />}
    </Pressable>
  );
}

const useStyles = makeStyles(({ panel, colors, spacing }) => ({
  card: {
    ...panel,
    minHeight: 68,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm + 2,
    borderColor: colors.hairlineStrong,
  },
  marked: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  words: { flex: 1, minWidth: 0, gap: spacing.xxs },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm - 2 },
  text: { flexShrink: 1 },
}));
