import { View } from 'react-native';
import type { AccountUser } from '../../features/control-plane/account/model/account-user';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { maskAccountPhone } from '../account/account-words';
import { AvatarImage } from '../account/AvatarImage';
import { InitialDisc } from '../ui/InitialDisc';
import { Text } from '../ui/Text';
import { accountTexts as texts } from './texts';

const SIZE = 56;

/** Who is signed in. */
export function AccountCard({ user, accountBaseUrl }: { readonly user: AccountUser; readonly accountBaseUrl: string }) {
  const styles = useStyles();
  const { radius } = useTheme();
  return (
    <View role="group" aria-label={texts.card} style={styles.card}>
      <AvatarImage
        isOwn
        avatar={user.avatar}
        accountBaseUrl={accountBaseUrl}
        style={styles.avatar}
        fallback={<InitialDisc name={user.name} size={SIZE} radius={radius.bubble} />}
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
  avatar: { width: SIZE, height: SIZE, borderRadius: radius.bubble },
  words: { flex: 1, gap: spacing.xxs },
}));
