import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from './Icon';

/** The sign in front of something that one can choose; the row around it takes the press. */
export function TickBox({ ticked }: { readonly ticked: boolean }) {
  const styles = useStyles();
  return <View style={[styles.box, ticked && styles.ticked]}>{ticked && <Icon name="check" size={14} color="#FFFFFF" />}</View>;
}

const useStyles = makeStyles(({ colors, ink }) => ({
  box: { width: 20, height: 20, borderRadius: 6, borderWidth: 1.5, borderColor: ink.faint, alignItems: 'center', justifyContent: 'center' },
  ticked: { borderColor: colors.accentDeep, backgroundColor: colors.accentDeep },
}));
