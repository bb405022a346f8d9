import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { NoteBox } from '../ui/NoteBox';
import type { FormAlert as Alert } from './use-sign-in';

interface FormAlertProps {
  readonly alert: Alert | null;
  /** What it speaks of has been put right. The text goes, but its room stays, so that nothing moves under the user's thumb. */
  readonly isMended: boolean;
}

/** Takes no room while there is nothing to say. It is there all the same: a screen reader only reads changes within it. */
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
