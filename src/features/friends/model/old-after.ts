// Which saved lists a friend command has changed.
import type { FriendOperation } from '../../../../shared/friends/friend-commands';

const people = ['friend-list', 'friend-requests', 'friend-conversations'] as const;
const bell = ['friend-notifications', 'friend-notification-count'] as const;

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
