import { View, type PressableProps, type StyleProp, type ViewStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from './Pressable';

interface ChipProps extends Omit<PressableProps, 'style'> {
  /** Of the part that is seen. */
  readonly look?: StyleProp<ViewStyle>;
  readonly style?: StyleProp<ViewStyle>;
  readonly children: React.ReactNode;
}

/** One of a few things beside each other: 36 to see, 44 to touch. */
export function Chip({ look, style, children, ...pressable }: ChipProps) {
  const styles = useStyles();
  return (
    <Pressable role="button" {...pressable} style={[styles.target, style]}>
      <View style={[styles.chip, look]}>{children}</View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ panel, spacing, size }) => ({
  target: { minWidth: size.touchMin, minHeight: size.touchMin, justifyContent: 'center' },
  chip: { ...panel, minHeight: 36, flexDirection: 'row', alignItems: 'center', gap: 6, paddingHorizontal: spacing.md, borderRadius: 18 },
}));
