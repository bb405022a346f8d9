import { View, type StyleProp, type ViewStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';

interface TrackProps {
  /** From 0 to 1. */
  readonly part: number;
  /** Nothing goes on: the empty track says nothing and steps back. */
  readonly pale?: boolean;
  readonly style?: StyleProp<ViewStyle>;
}

export function Track({ part, pale = false, style }: TrackProps) {
  const styles = useStyles();
  return (
    <View style={[styles.track, pale && styles.pale, style]}>
      <View style={[styles.fill, { width: `${Math.round(part * 100)}%` }]} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  track: { height: 4, borderRadius: 2, overflow: 'hidden', backgroundColor: colors.hairlineStrong },
  pale: { backgroundColor: colors.hairline },
  fill: { height: 4, borderRadius: 2, backgroundColor: colors.accent },
}));
