import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { signInTexts } from './texts';

interface SendCodeButtonProps {
  readonly label: string;
  /** In place of the label, which is still read aloud. */
  readonly shown?: string;
  readonly sending: boolean;
  /** Seconds until another code can be asked for. */
  readonly countdown?: number;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

/** At the end of a field: has a text message with a code sent. */
export function SendCodeButton({ label, shown = label, sending, countdown = 0, disabled = false, onPress }: SendCodeButtonProps) {
  const styles = useStyles();
  const idle = sending || disabled || countdown > 0;
  return (
    <Pressable role="button" aria-label={label} aria-busy={sending} disabled={idle} onPress={onPress} style={styles.button}>
      {sending ? (
        <Spinner />
      ) : (
        <Text variant="label" tone={idle ? 'faint' : 'accent'}>
          {countdown > 0 ? signInTexts.resendIn(countdown) : shown}
        </Text>
      )}
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  button: { minHeight: size.touchMin, minWidth: 96, paddingHorizontal: spacing.sm, alignItems: 'center', justifyContent: 'center' },
}));
