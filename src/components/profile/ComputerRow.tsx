import { View } from 'react-native';
import type { Computer } from '../../features/control-plane/account/model/computer';
import { clock } from '../../platform/clock';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { ListRow } from '../ui/ListRow';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { getPlatformLabel, statusLabel } from './device-words';

interface ComputerRowProps {
  readonly computer: Computer;
  readonly first: boolean;
  /** The phone is connected to it. */
  readonly selected: boolean;
  /** The computer that is being connected; until then no other can be chosen. */
  readonly switchingId: string | null;
  readonly onPress: () => void;
}

export function ComputerRow({ computer, first, selected, switchingId, onPress }: ComputerRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const switching = switchingId === computer.id;
  const { text, online } = statusLabel(computer, { selected, switching, now: clock.wall() });
  return (
    <ListRow
      icon="monitor"
      title={computer.name}
      spoken={`${computer.name}，${text}`}
      first={first}
      selected={selected}
      disabled={computer.status === 'offline'}
      onPress={() => {
        if (switchingId === null) onPress();
      }}
      right={switching ? <Spinner /> : selected && <Icon name="check" color={colors.accentBright} />}
    >
      <View style={styles.line}>
        <View style={[styles.dot, online && styles.online]} />
        <Text variant="caption" tone="quiet" style={styles.text}>
          {`${getPlatformLabel(computer.platform)} · ${text}`}
        </Text>
      </View>
    </ListRow>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm - 2 },
  dot: { width: size.statusDot, height: size.statusDot, borderRadius: radius.full, backgroundColor: colors.text3 },
  online: { backgroundColor: colors.ok },
  text: { flexShrink: 1 },
}));
