import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from './Icon';

/** The box in front of something that one can choose; the row around it takes the press. `missing`: nothing goes on without its tick. */
export function TickBox({ ticked, missing = false }: { readonly ticked: boolean; readonly missing?: boolean }) {
  const styles = useStyles();
  return (
    <View style={[styles.box, missing && styles.missing, ticked && styles.ticked]}>
      {ticked && <Icon name="check" size={14} color="#FFFFFF" />}
    </View>
  );
}

const useStyles = makeStyles(({ colors, ink }) => ({
  box: { width: 20, height: 20, borderRadius: 6, borderWidth: 1.5, borderColor: ink.faint, alignItems: 'center', justifyContent: 'center' },
  missing: { borderColor: ink.danger },
  ticked: { borderColor: colors.accentDeep, backgroundColor: colors.accentDeep },
}));
