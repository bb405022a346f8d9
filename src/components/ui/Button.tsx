import { LinearGradient } from 'expo-linear-gradient';
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from './Icon';
import type { IconName } from './icon-shapes';
import { Pressable } from './Pressable';
import { Spinner } from './Spinner';
import { Text, type TextTone } from './Text';
import { useIsRoomy } from './use-is-roomy';

/** "primary" is the one thing a screen is about; "quiet" is a text that can be pressed; "plain" one that does not ask for it. */
type ButtonKind = 'primary' | 'secondary' | 'quiet' | 'plain' | 'danger';

export interface ButtonProps {
  readonly label: string;
  /** What a screen reader says, when the label is laid out for the eye. */
  readonly spoken?: string;
  readonly kind?: ButtonKind;
  /** "small" stands beside what it belongs to; "large" is one of the answers to a question. */
  readonly size?: 'normal' | 'small' | 'large';
  readonly icon?: IconName;
  /** Work runs that this button started: it shows so and takes no press. */
  readonly busy?: boolean;
  readonly disabled?: boolean;
  /** Nobody can have read yet what it answers: it takes no press, and looks as if it did. */
  readonly early?: boolean;
  readonly role?: 'button' | 'link';
  readonly style?: StyleProp<ViewStyle>;
  readonly onPress: () => void;
}

const tones: Readonly<Record<ButtonKind, TextTone>> = {
  primary: 'onAccent',
  secondary: 'plain',
  quiet: 'accent',
  plain: 'quiet',
  danger: 'danger',
};

export function Button({
  label,
  spoken = label,
  kind = 'primary',
  size = 'normal',
  icon,
  busy = false,
  disabled = false,
  early = false,
  ...rest
}: ButtonProps) {
  const styles = useStyles();
  const { colors, ink, ctaGradient } = useTheme();
  const color = { primary: '#FFFFFF', secondary: colors.text1, quiet: colors.accentBright, plain: colors.text2, danger: ink.danger }[kind];
  const idle = busy || disabled;
  return (
    <Pressable
      role={rest.role ?? 'button'}
      aria-label={spoken}
      aria-busy={busy}
      disabled={idle || early}
      onPress={rest.onPress}
      style={[styles.button, styles[kind], size === 'small' && styles.small, idle && styles.idle, rest.style]}
    >
      {kind === 'primary' && (
        <LinearGradient colors={ctaGradient} start={{ x: 0, y: 0 }} end={{ x: 1, y: 0 }} style={StyleSheet.absoluteFill} />
      )}
      {busy ? (
        <Spinner size={18} color={color} />
      ) : (
        icon !== undefined && (
          // In the browser a bare drawing would lie beneath the button's ground.
          <View>
            <Icon name={icon} size={18} color={color} />
          </View>
        )
      )}
      <Text
        variant={kind === 'primary' && size !== 'small' ? 'title' : size === 'large' ? 'reading' : 'label'}
        tone={tones[kind]}
        // Nobody presses what they cannot read to the end.
        numberOfLines={useIsRoomy() ? 1 : 2}
        adjustsFontSizeToFit
        minimumFontScale={0.75}
        style={[styles.label, size === 'large' && styles.strong]}
      >
        {label}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  button: {
    minHeight: size.touchMin,
    paddingVertical: spacing.xxs,
    paddingHorizontal: spacing.lg,
    gap: spacing.sm,
    borderRadius: radius.pill,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
  },
  // The browser's sign of focus would be violet on violet.
  primary: { minHeight: size.inputPill, borderRadius: size.inputPill / 2, outlineColor: '#FFFFFF' },
  small: { minHeight: size.touchMin, borderRadius: radius.pill, paddingHorizontal: spacing.sm },
  secondary: { backgroundColor: colors.bgPanel, borderWidth: 1, borderColor: colors.hairline },
  quiet: {},
  plain: {},
  danger: { backgroundColor: colors.dangerSoft },
  idle: { opacity: 0.6 },
  label: { flexShrink: 1, textAlign: 'center' },
  strong: { fontWeight: '600' },
}));
