import { StyleSheet, View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from './Icon';
import type { IconName } from './icon-shapes';
import { Pressable } from './Pressable';
import { Spinner } from './Spinner';
import { Text } from './Text';

interface FriendButtonProps {
  readonly title: string;
  readonly icon?: IconName;
  readonly disabled?: boolean;
  /** It has begun something: it shows so in its place and takes no press. */
  readonly busy?: boolean;
  /** Whether it is the chosen one of several. */
  readonly selected?: boolean;
  /** Looks like a chosen one: it agrees, or begins something. */
  readonly lit?: boolean;
  /** As wide as its share of the line. */
  readonly grows?: boolean;
  readonly onPress: () => void;
}

/** One of several things that can be done with a person, a request or a list. */
export function FriendButton({
  title,
  icon,
  disabled = false,
  busy = false,
  selected,
  lit = selected === true,
  grows = false,
  onPress,
}: FriendButtonProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable
      role="button"
      aria-label={title}
      aria-busy={busy}
      aria-selected={selected}
      disabled={disabled || busy}
      onPress={onPress}
      style={[styles.target, grows && styles.grows, disabled && !busy && styles.disabled]}
    >
      <View style={[styles.button, grows && styles.narrow, lit && styles.selected]}>
        {icon !== undefined && <Icon name={icon} size={15} color={lit ? colors.accentBright : colors.text1} />}
        <Text variant="caption" tone={lit ? 'accent' : 'plain'} style={[styles.title, busy && styles.hidden]}>
          {title}
        </Text>
        {busy && (
          <View style={styles.spinner}>
            <Spinner size={16} />
          </View>
        )}
      </View>
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, size }) => ({
  target: { minWidth: size.touchMin, minHeight: size.touchMin, justifyContent: 'center' },
  // One that is left for a line of its own does not become the largest.
  grows: { flexGrow: 1, maxWidth: '50%' },
  disabled: { opacity: 0.5 },
  button: {
    minHeight: 40,
    flexDirection: 'row',
    gap: 6,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 13,
    paddingVertical: 6,
    borderRadius: 20,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.bgPanel2,
  },
  narrow: { paddingHorizontal: 8 },
  selected: { borderColor: 'transparent', backgroundColor: colors.accentSoft },
  title: { fontWeight: '500', textAlign: 'center' },
  hidden: { opacity: 0 },
  spinner: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
}));
