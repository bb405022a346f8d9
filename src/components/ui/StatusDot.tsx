import { View, type StyleProp, type ViewStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';

export type DotTone = 'quiet' | 'accent' | 'ok' | 'warn' | 'danger';

interface StatusDotProps {
  readonly tone: DotTone;
  readonly style?: StyleProp<ViewStyle>;
}

/** How something stands, for the eye. The words beside it say the same. */
export function StatusDot({ tone, style }: StatusDotProps) {
  const styles = useStyles();
  return <View style={[styles.dot, styles[tone], style]} />;
}

const useStyles = makeStyles(({ colors, radius, size }) => ({
  dot: { flexShrink: 0, width: size.statusDot, height: size.statusDot, borderRadius: radius.full },
  quiet: { backgroundColor: colors.text3 },
  accent: { backgroundColor: colors.accent },
  ok: { backgroundColor: colors.ok },
  warn: { backgroundColor: colors.warn },
  danger: { backgroundColor: colors.danger },
}));
