import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { NoteBox } from '../ui/NoteBox';
import type { FormAlert as Alert } from './use-sign-in';

/** Takes no room while there is nothing to say, but stands there: a screen reader speaks only of what changes in it. */
export function FormAlert({ alert }: { readonly alert: Alert | null }) {
  const styles = useStyles();
  return (
    <View aria-live="polite" style={alert === null && styles.nothing}>
      {alert !== null && <NoteBox {...alert} />}
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  // The gap of the form after it.
  nothing: { marginBottom: -spacing.md },
}));
