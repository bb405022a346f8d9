import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';

/** How something looks that is on or off. What turns it is the row around it. */
export function Switch({ on }: { readonly on: boolean }) {
  const styles = useStyles();
  return (
    <View style={[styles.track, on && styles.on]}>
      <View style={[styles.knob, on && styles.knobOn]} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  track: { width: 48, height: 28, padding: 2, borderRadius: radius.full, backgroundColor: colors.hairlineStrong },
  on: { backgroundColor: colors.accentDeep },
  knob: { width: 24, height: 24, borderRadius: radius.full, backgroundColor: '#FFFFFF' },
  knobOn: { alignSelf: 'flex-end' },
}));
