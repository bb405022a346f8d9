import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { NoteBox } from '../ui/NoteBox';
import type { FormAlert as Alert } from './use-sign-in';

interface FormAlertProps {
  readonly alert: Alert | null;
  /** What it speaks of is over. It goes, and leaves its room: nothing moves under the thumb of who has just mended it. */
  readonly isMended: boolean;
}

/** Takes no room while there is nothing to say, but stands there: a screen reader speaks only of what changes in it. */
export function FormAlert({ alert, isMended }: FormAlertProps) {
  const styles = useStyles();
  return (
    <View aria-live="polite" style={alert === null && styles.nothing}>
      {alert !== null && (
        <View aria-hidden={isMended} style={isMended && styles.gone}>
          <NoteBox kind={alert.kind} text={alert.text} />
        </View>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  // The gap of the form after it.
  nothing: { marginBottom: -spacing.md },
  gone: { opacity: 0 },
}));
