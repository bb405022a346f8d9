import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { CodeText } from '../ui/CodeText';
import { Pressable } from '../ui/Pressable';
import { TickBox } from '../ui/TickBox';

interface OptionRowProps {
  readonly label: string;
  readonly description?: string | undefined;
  readonly chosen: boolean;
  /** Others may be chosen as well. */
  readonly several: boolean;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

/** One of the answers to choose from; all of the row can be pressed. */
export function OptionRow({ label, description = '', chosen, several, disabled = false, onPress }: OptionRowProps) {
  const styles = useStyles();
  return (
    <Pressable
      role={several ? 'checkbox' : 'radio'}
      aria-checked={chosen}
      disabled={disabled}
      onPress={onPress}
      style={[styles.row, chosen && styles.chosen, disabled && styles.off]}
    >
      {several && (
        <View style={styles.tick}>
          <TickBox ticked={chosen} />
        </View>
      )}
      <View style={styles.words}>
        <CodeText variant="reading" style={styles.label}>
          {label}
        </CodeText>
        {description !== '' && (
          <CodeText variant="line" tone="quiet">
            {description}
          </CodeText>
        )}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ panel, colors, spacing, radius }) => ({
  row: {
    ...panel,
    minHeight: 52,
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: spacing.md,
    paddingHorizontal: 14,
    paddingVertical: spacing.md,
    borderRadius: radius.lg,
  },
  chosen: { borderColor: colors.accent, backgroundColor: colors.accentSoft },
  off: { opacity: 0.4 },
  words: { flex: 1, minWidth: 0 },
  label: { fontWeight: '600' },
  // In the middle of the first line.
  tick: { marginTop: 1 },
}));
