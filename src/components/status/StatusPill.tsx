import { Pressable } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import type { ChatStatusKind, ChatStatusNotice } from './chat-status-registry';
import { statusTexts } from './texts';

const icons: Readonly<Record<Exclude<ChatStatusKind, 'progress'>, IconName>> = {
  error: 'alert-circle',
  offline: 'wifi-off',
  run: 'info',
  info: 'info',
};

/** The one line in which the app says what goes on. */
export function StatusPill({ notice, onPress }: { readonly notice: ChatStatusNotice; readonly onPress: () => void }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { kind, text } = notice;
  return (
    <Pressable
      role="button"
      aria-label={statusTexts.showDetails(text)}
      aria-live="polite"
      hitSlop={8}
      onPress={onPress}
      style={({ pressed }) => [styles.pill, pressed && styles.pressed]}
    >
      {kind === 'progress' ? (
        <Spinner color={colors.text3} />
      ) : (
        <Icon name={icons[kind]} size={15} color={kind === 'error' ? colors.warn : colors.text3} />
      )}
      <Text variant="caption" tone={kind === 'error' ? 'quiet' : 'faint'} numberOfLines={1} style={styles.text}>
        {text}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  pill: {
    minHeight: 30,
    maxWidth: '86%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    borderRadius: radius.full,
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
    backgroundColor: colors.bgElevated,
  },
  pressed: { opacity: 0.7 },
  text: { flexShrink: 1 },
}));
