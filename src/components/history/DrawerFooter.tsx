import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { maskAccountPhone } from '../account/account-words';
import { AvatarImage } from '../account/AvatarImage';
import { useOrvoStore } from '../shell/app-core';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { IconButton } from '../ui/IconButton';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { useIsLow } from '../ui/use-is-low';
import { useIsRoomy } from '../ui/use-is-roomy';
import { historyTexts as texts } from './texts';

interface DrawerFooterProps {
  readonly openProfile: () => void;
  readonly openApps: () => void;
  readonly openStore: () => void;
}

/** In a lower window, one with a keyboard for example, or with large letters, the list would have no room left above three lines. */
const LEAST_HEIGHT = 600;

/** The ways to the pages that are no sessions. */
export function DrawerFooter({ openProfile, openApps, openStore }: DrawerFooterProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const isLow = useIsLow(LEAST_HEIGHT);
  const isRoomy = useIsRoomy();
  return (
    <View style={[styles.footer, { paddingBottom: bottom + 4 }, isLow && styles.line]}>
      <Pressable
        role="button"
        aria-label={texts.openProfile}
        onPress={openProfile}
        style={({ pressed }) => [styles.entry, isLow && styles.name, pressed && styles.pressed]}
      >
        <Account named={isRoomy || !isLow} />
        {!isLow && <Icon name="chevron-right" size={16} color={colors.text3} />}
      </Pressable>
      {isLow ? (
        <>
          <IconButton icon="grid" label={texts.openApps} onPress={openApps} />
          <IconButton icon="bag" label={texts.openStore} onPress={openStore} />
        </>
      ) : (
        <>
          <Way icon="grid" title={texts.apps} spoken={texts.openApps} onPress={openApps} />
          <Way icon="bag" title={texts.store} spoken={texts.openStore} onPress={openStore} />
        </>
      )}
    </View>
  );
}

interface WayProps {
  readonly icon: IconName;
  readonly title: string;
  readonly spoken: string;
  readonly onPress: () => void;
}

function Way({ icon, title, spoken, onPress }: WayProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <Pressable role="button" aria-label={spoken} onPress={onPress} style={({ pressed }) => [styles.entry, pressed && styles.pressed]}>
      <Icon name={icon} size={20} color={colors.text2} />
      <Text style={styles.name}>{title}</Text>
      <Icon name="chevron-right" size={16} color={colors.text3} />
    </Pressable>
  );
}

/** Stands where an account has no phone number. */
const NO_PHONE = 'Orvo account';

function Account({ named }: { readonly named: boolean }) {
  const styles = useStyles();
  const user = useOrvoStore((state) => state.accountUser);
  const accountBaseUrl = useOrvoStore((state) => state.runtimeConfig.accountBaseUrl);
  const name = user?.name.trim() || texts.me;
  const [initial = ''] = Array.from(name.toUpperCase());
  return (
    <>
      <AvatarImage
        isOwn
        avatar={user?.avatar}
        accountBaseUrl={accountBaseUrl}
        style={styles.avatar}
        fallback={
          <View style={[styles.avatar, styles.initial]}>
            <Text variant="label" tone="onAccent" aria-hidden>
              {initial}
            </Text>
          </View>
        }
      />
      {named && (
        <View style={styles.name}>
          <Text variant="label" numberOfLines={1}>
            {name}
          </Text>
          {user?.email && user.email !== NO_PHONE && (
            <Text variant="caption" tone="quiet" numberOfLines={1}>
              {maskAccountPhone(user.email)}
            </Text>
          )}
        </View>
      )}
    </>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size }) => ({
  footer: { paddingTop: spacing.xs, borderTopWidth: 1, borderTopColor: colors.hairline },
  line: { flexDirection: 'row', alignItems: 'center' },
  entry: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: spacing.md, paddingHorizontal: spacing.lg },
  pressed: { backgroundColor: colors.inputFill },
  name: { flex: 1, minWidth: 0 },
  avatar: { width: 32, height: 32, borderRadius: radius.full, marginLeft: -6 },
  initial: { alignItems: 'center', justifyContent: 'center', backgroundColor: colors.accentDeep },
}));
