import { View } from 'react-native';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Icon } from '../Icon';
import type { IconName } from '../icon-shapes';

interface RowIconProps {
  readonly name: IconName;
  /** For what a whole card is about. */
  readonly large?: boolean;
  /** Default: what is large. */
  readonly accent?: boolean;
}

/** The sign at the beginning of a row, on its own small ground. */
export function RowIcon({ name, large = false, accent = large }: RowIconProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View style={[styles.ground, large && styles.large, accent && styles.accent]}>
      <Icon name={name} size={large ? 22 : 18} color={accent ? colors.accentBright : colors.text2} />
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
  large: { width: 44, height: 44, borderRadius: radius.md },
  accent: { backgroundColor: colors.accentSoft },
}));
