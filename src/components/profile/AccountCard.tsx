import { LinearGradient } from 'expo-linear-gradient';
import { View } from 'react-native';
import type { AccountUser } from '../../features/control-plane/account/model/account-user';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { maskAccountPhone } from '../account/account-words';
import { AvatarImage } from '../account/AvatarImage';
import { Text } from '../ui/Text';
import { accountTexts as texts } from './texts';

/** Who is signed in. */
export function AccountCard({ user, accountBaseUrl }: { readonly user: AccountUser; readonly accountBaseUrl: string }) {
  const styles = useStyles();
  const { ctaGradient } = useTheme();
  const [initial = texts.initial] = Array.from(user.name.trim().toUpperCase());
  return (
    <View role="group" aria-label={texts.card} style={styles.card}>
      <AvatarImage
        avatar={user.avatar}
        accountBaseUrl={accountBaseUrl}
        style={styles.avatar}
        fallback={
          <LinearGradient colors={ctaGradient} start={{ x: 0, y: 0 }} end={{ x: 1, y: 1 }} style={[styles.avatar, styles.initial]}>
            <Text variant="heading" tone="onAccent" aria-hidden>
              {initial}
            </Text>
          </LinearGradient>
        }
      />
      <View style={styles.words}>
        <Text variant="title" numberOfLines={1}>
          {user.name}
        </Text>
        <Text variant="line" tone="quiet" numberOfLines={1}>
          {maskAccountPhone(user.email)}
        </Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ spacing, radius }) => ({
  card: { flexDirection: 'row', alignItems: 'center', gap: spacing.lg, paddingVertical: spacing.sm },
  avatar: { width: 56, height: 56, borderRadius: radius.bubble },
  initial: { alignItems: 'center', justifyContent: 'center' },
  words: { flex: 1, gap: spacing.xxs },
}));
