import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Pressable } from '../ui/Pressable';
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
  const { colors, ink } = useTheme();
  const { kind, text } = notice;
  return (
    <Pressable role="button" aria-label={statusTexts.showDetails(text)} aria-live="polite" onPress={onPress} style={styles.target}>
      <View style={styles.pill}>
        {kind === 'progress' ? (
          <Spinner size={15} color={ink.faint} />
        ) : (
          <Icon name={icons[kind]} size={15} color={kind === 'error' ? colors.warn : ink.faint} />
        )}
        <Text variant="caption" tone={kind === 'error' ? 'quiet' : 'faint'} numberOfLines={1} inBar style={styles.text}>
          {text}
        </Text>
      </View>
    </Pressable>
  );
}

const HEIGHT = 30;

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  // Easier to hit than the pill is high, and never over the way back in the corner.
  target: { maxWidth: '70%', height: size.touchMin, marginVertical: (HEIGHT - size.touchMin) / 2, justifyContent: 'center' },
  pill: {
    height: HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    borderRadius: radius.full,
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
    backgroundColor: colors.bgElevated,
  },
  text: { flexShrink: 1 },
}));
