import { router } from 'expo-router';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useUnreadNotifications } from '../friends/use-unread-notifications';
import { mobileFriendText } from '../friends/words';
import { useApp } from '../shell/app-core';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';

/** How many friend notifications wait, and the way to them. Without an account there is no bell. */
export function MessagesBell() {
  const user = useApp((state) => state.accountUser?.id);
  return user === undefined ? null : <Bell key={user} />;
}

function Bell() {
  const styles = useStyles();
  const { colors } = useTheme();
  const { total, isOld } = useUnreadNotifications();
  const name = mobileFriendText('notifications');
  return (
    <Pressable
      role="button"
      aria-label={total > 0 ? `${name}: ${total}` : name}
      {...(isOld && { accessibilityHint: mobileFriendText('stale') })}
      onPress={() => {
        router.push({ pathname: '/messages', params: { tab: 'notifications' } });
      }}
      style={styles.bell}
    >
      <Icon name="bell" size={22} color={isOld ? colors.warn : colors.text2} />
      {total > 0 && (
        <View style={[styles.badge, total > 99 && styles.wide]}>
          <Text variant="tiny" tone="onAccent" allowFontScaling={false} style={styles.number}>
            {total > 99 ? '99+' : total}
          </Text>
        </View>
      )}
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, size, radius }) => ({
  bell: { width: size.touchMin, height: size.touchMin, borderRadius: radius.full, alignItems: 'center', justifyContent: 'center' },
  badge: {
    position: 'absolute',
    top: 3,
    left: 26,
    minWidth: 16,
    height: 16,
    paddingHorizontal: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 8,
    borderWidth: 1.5,
    borderColor: colors.bgBase,
    backgroundColor: colors.accentDeep,
  },
  wide: { left: 22 },
  number: { fontSize: 10, lineHeight: 13, fontWeight: '700' },
}));
