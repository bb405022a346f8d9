import { View } from 'react-native';
import { makeStyles } from '../../../theme/make-styles';
import { NoteBox } from '../../ui/NoteBox';
import type { FormAlert } from '../use-sign-in';

/** Lies over the picture: nobody loses the code because a message pushed it away. */
export function QrMessage({ alert }: { readonly alert: FormAlert | null }) {
  const styles = useStyles();
  return (
    <View aria-live="polite" style={styles.place}>
      {alert !== null && (
        <View style={styles.ground}>
          <NoteBox {...alert} />
        </View>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  place: { position: 'absolute', top: spacing.sm, left: spacing.sm, right: spacing.sm, pointerEvents: 'none' },
  // The tint alone would let a bright picture through.
  ground: { borderRadius: radius.sm, overflow: 'hidden', backgroundColor: colors.bgElevated },
}));
