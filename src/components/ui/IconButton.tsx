import { type StyleProp, type ViewStyle } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from './Icon';
import type { IconName } from './icon-shapes';
import { Pressable } from './Pressable';
import { Spinner } from './Spinner';

interface IconButtonProps {
  readonly icon: IconName;
  readonly label: string;
  readonly color?: string;
  /** Of the icon. */
  readonly size?: number;
  /** It has begun something: it shows so in its place and takes no press. */
  readonly busy?: boolean;
  readonly disabled?: boolean;
  readonly style?: StyleProp<ViewStyle>;
  readonly onPress: () => void;
}

export function IconButton({ icon, label, color, size = 22, busy = false, disabled = false, style, onPress }: IconButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={busy}
      disabled={disabled || busy}
      onPress={onPress}
      style={[styles.button, style]}
    >
      {busy ? (
        <Spinner size={Math.min(size, 20)} />
      ) : (
        <Icon name={icon} size={size} color={disabled ? colors.text3 : (color ?? colors.text1)} />
      )}
    </Pressable>
  );
}

const useStyles = makeStyles(({ size, radius }) => ({
  button: { width: size.touchMin, height: size.touchMin, borderRadius: radius.full, alignItems: 'center', justifyContent: 'center' },
}));
