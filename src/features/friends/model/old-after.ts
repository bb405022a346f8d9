// Which saved lists a friend command has changed, or has shown to be old.
import type { FriendOperation } from '../../../../shared/friends/friend-commands';

const people = ['friend-list', 'friend-requests', 'friend-conversations'];
const bell = ['friend-notifications', 'friend-notification-count'];

const changed: Partial<Record<FriendOperation, readonly string[]>> = {
  add: people,
  remove: people,
  block: people,
  unblock: people,
  remark: people,
  'requests.accept': people,
  'requests.decline': people,
  'requests.withdraw': people,
  'notifications.read': bell,
  'notifications.read-all': bell,
};

export const oldAfter = (operation: FriendOperation): readonly string[] => changed[operation] ?? [];

/** More or fewer notifications than were known: others have done something. What has just been read is new itself. */
export const oldAfterNews = (read: FriendOperation): readonly string[] => [
  ...people,
  read === 'notifications.list' ? 'friend-notification-count' : 'friend-notifications',
];
