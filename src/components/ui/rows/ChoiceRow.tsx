import { View } from 'react-native';
import { makeStyles } from '../../../theme/make-styles';
import { Icon } from '../Icon';
import { Pressable } from '../Pressable';
import { Text } from '../Text';
import { useRowStyles } from './use-row-styles';

interface ChoiceRowProps {
  readonly label: string;
  readonly hint: string;
  readonly chosen: boolean;
  readonly onChoose: () => void;
  readonly disabled?: boolean;
  /** The first row of a group has no line above it. */
  readonly first?: boolean;
}

/** One of several ways, with what it means. */
export function ChoiceRow({ label, hint, chosen, onChoose, disabled = false, first = false }: ChoiceRowProps) {
  const styles = useStyles();
  const rows = useRowStyles();
  return (
    <Pressable
      role="radio"
      aria-label={`${label}，${hint}`}
      aria-checked={chosen}
      disabled={disabled}
      onPress={onChoose}
      style={({ pressed }) => [rows.row, !first && rows.divided, pressed && rows.pressed, disabled && rows.disabled]}
    >
      <View style={styles.column}>
        <View style={[styles.circle, chosen && styles.chosen]}>{chosen && <Icon name="check" size={14} color="#FFFFFF" />}</View>
      </View>
      <View style={styles.words}>
        <Text style={chosen && styles.strong}>{label}</Text>
        <Text variant="caption" tone="quiet">
          {hint}
        </Text>
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, ink, spacing, radius }) => ({
  // As wide as the icons of other rows, so that all texts share one edge.
  column: { width: 34, alignItems: 'center' },
  circle: {
    width: 22,
    height: 22,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.full,
    borderWidth: 1,
    borderColor: ink.faint,
  },
  chosen: { borderColor: colors.accentDeep, backgroundColor: colors.accentDeep },
  words: { flex: 1, minWidth: 0, gap: spacing.xxs },
  strong: { fontWeight: '700' },
}));
