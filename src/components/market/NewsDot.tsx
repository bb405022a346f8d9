import { View, type ViewStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';

/** At the corner of an icon whose page on the phone is not the newest. */
export const NewsDot = ({ style }: { readonly style?: ViewStyle }) => <View aria-hidden style={[useStyles().dot, style]} />;

const useStyles = makeStyles(({ colors }) => ({
  dot: {
    position: 'absolute',
    top: -2,
    right: -2,
    width: 10,
    height: 10,
    borderRadius: 5,
    borderWidth: 1.5,
    borderColor: colors.bgBase,
    backgroundColor: colors.danger,
    pointerEvents: 'none',
  },
}));
