import { type StyleProp, type ViewStyle } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from './Icon';
import type { IconName } from './icon-shapes';
import { Pressable } from './Pressable';

interface IconButtonProps {
  readonly icon: IconName;
  readonly label: string;
  readonly color?: string;
  readonly style?: StyleProp<ViewStyle>;
  readonly onPress: () => void;
}

export function IconButton({ icon, label, color, style, onPress }: IconButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable role="button" aria-label={label} onPress={onPress} style={[styles.button, style]}>
      <Icon name={icon} size={22} color={color ?? colors.text1} />
    </Pressable>
  );
}

const useStyles = makeStyles(({ size, radius }) => ({
  button: { width: size.touchMin, height: size.touchMin, borderRadius: radius.full, alignItems: 'center', justifyContent: 'center' },
}));
