import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from './Icon';
import type { IconName } from './icon-shapes';

/** The sign at the beginning of a row, on its own small ground. */
export function RowIcon({ name, selected = false }: { readonly name: IconName; readonly selected?: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[styles.ground, selected && styles.selected]}>
      <Icon name={name} size={18} color={selected ? colors.accentBright : colors.text2} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, radius }) => ({
  ground: {
    width: 34,
    height: 34,
    borderRadius: radius.sm,
    backgroundColor: colors.inputFill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  selected: { backgroundColor: colors.accentSoft },
}));
