import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';

interface LongButtonProps {
  readonly label: string;
  readonly disabled?: boolean;
  /** What it began has failed. */
  readonly failed?: boolean;
  readonly onPress: () => void;
}

/** A button that says at length what it does. */
export function LongButton({ label, disabled = false, failed = false, onPress }: LongButtonProps) {
  const styles = useStyles();
  return (
    <Pressable
      role="button"
      aria-label={label}
      disabled={disabled}
      onPress={onPress}
      style={[styles.button, failed && styles.failed, disabled && styles.resting]}
    >
      <Text variant="label" tone={failed ? 'danger' : 'plain'} style={styles.label}>
        {label}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  button: {
    minHeight: size.touchMin,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.bgPanel2,
  },
  failed: { backgroundColor: colors.dangerSoft },
  resting: { opacity: 0.6 },
  label: { textAlign: 'center' },
}));
