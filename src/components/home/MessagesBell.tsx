import { router } from 'expo-router';
import { friendText } from '../../features/friends/model/friend-texts';
import { locale } from '../../platform/locale';
import { useFriendsBadge } from '../friends/use-friends-badge';
import { useOrvoStore } from '../shell/app-core';
import { BellButton } from './BellButton';

/** How many friend notifications wait, and the way to them. Without an account there is no bell. */
export function MessagesBell() {
  const user = useOrvoStore((state) => state.accountUser?.id);
  return user === undefined ? null : <Bell key={user} />;
}

function Bell() {
  const { total, isOld } = useFriendsBadge();
  const name = friendText(locale.current(), 'notifications');
  return (
    <BellButton
      icon="bell"
      label={total > 0 ? `${name}: ${total}` : name}
      hint={isOld ? friendText(locale.current(), 'stale') : undefined}
      count={total > 99 ? '99+' : total > 0 ? String(total) : ''}
      isOld={isOld}
      onPress={() => {
        router.push({ pathname: '/messages', params: { tab: 'notifications' } });
      }}
    />
  );
}
