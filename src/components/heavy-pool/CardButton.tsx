import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Pressable } from '../ui/Pressable';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';

interface CardButtonProps {
  readonly label: string;
  /** What a screen reader says: there are many cards with the same words. */
  readonly spoken: string;
  readonly icon?: IconName;
  readonly tone?: 'plain' | 'accent' | 'danger';
  readonly busy: boolean;
  readonly disabled: boolean;
  readonly onPress: () => void;
}

/** 36 to see, 44 to touch. What takes something away has no ground. */
export function CardButton({ label, spoken, icon, tone = 'plain', busy, disabled, onPress }: CardButtonProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const color = { plain: colors.text1, accent: colors.accentBright, danger: ink.danger }[tone];
  return (
    <Pressable role="button" aria-label={spoken} aria-busy={busy} disabled={disabled} onPress={onPress} style={styles.button}>
      <View style={[styles.ground, tone === 'danger' && styles.bare, disabled && !busy && styles.resting]}>
        {icon !== undefined && <Icon name={icon} size={15} color={busy ? 'transparent' : color} />}
        <Text variant="label" tone={tone} style={busy && styles.hidden}>
          {label}
        </Text>
        {busy && (
          <View style={styles.spinner}>
            <Spinner size={16} color={color} />
          </View>
        )}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, size }) => ({
  button: { minHeight: size.touchMin, justifyContent: 'center' },
  ground: {
    minHeight: 36,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 14,
    borderRadius: 18,
    backgroundColor: colors.inputFill,
  },
  bare: { paddingHorizontal: 8, marginRight: -8, backgroundColor: 'transparent' },
  resting: { opacity: 0.45 },
  hidden: { opacity: 0 },
  spinner: { position: 'absolute', left: 0, right: 0, alignItems: 'center' },
}));
