import { useMemo, useState } from 'react';
import type { DisplayReadRequest } from '../../features/control-plane/storage/display/display-read-repository';
import { isNotificationCount, type NotificationCount } from '../../features/control-plane/storage/model/display-payloads';
import { useBeat } from '../page-work/use-beat';
import { useDisplayRead } from '../page-work/use-display-read';
import { useOrvoStore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';

const BEAT_MS = 60_000;

/** How many notifications wait, read each minute while the badge is in sight. When there are others, the friends' lists become old. */
export function useFriendsBadge() {
  const ask = useOrvoStore((state) => state.friendCommand);
  const count = useMemo<DisplayReadRequest<NotificationCount>>(
    () => ({
      scope: 'cloud',
      domain: 'friend-notification-count',
      key: 'current',
      // Whoever comes to a page asks anew, unless that was a moment ago.
      ttlMs: 5000,
      validate: isNotificationCount,
      fetch: () => ask('notifications.unread-count'),
    }),
    [ask],
  );
  const isSeen = useFocusedForeground();
  const { data, loading, error, again } = useDisplayRead(count, isSeen);
  useBeat(again, isSeen && BEAT_MS);
  // Each new try forgets the failure before it: the colour waits for how it ends.
  const [isOld, setOld] = useState(false);
  if (!loading && isOld !== (error !== null)) setOld(error !== null);
  return { total: data?.unreadCount ?? 0, isOld };
}
