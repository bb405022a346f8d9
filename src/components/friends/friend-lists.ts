// The lists of the account service: what each of them is called there, and how the phone keeps it.
import type { JsonRecord } from '../../../lib/json';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import {
  isFriendPage,
  isFriendRequestPage,
  isNotificationPage,
  type Friend,
  type FriendNotification,
  type FriendRequest,
  type NotificationPage,
  type Page,
} from '../../features/control-plane/storage/model/display-payloads';

export interface FriendList<Item, Items extends Page<Item>> {
  readonly domain: string;
  readonly limit: number;
  readonly isPage: (value: unknown) => value is Items;
  readonly idOf: (item: Item) => string;
  /** What a key asks for. Each key has a first page of its own on the phone. */
  readonly ask: (key: string) => { readonly operation: FriendOperation; readonly params: JsonRecord };
}

export const everybody = '{}';

/** The key is what is searched, as JSON. */
export const friendList: FriendList<Friend, Page<Friend>> = {
  domain: 'friend-list',
  limit: 50,
  isPage: isFriendPage,
  idOf: ({ userId }) => userId,
  ask: (key) => ({ operation: key === everybody ? 'list' : 'search', params: JSON.parse(key) as JsonRecord }),
};

export const requestList: FriendList<FriendRequest, Page<FriendRequest>> = {
  domain: 'friend-requests',
  limit: 30,
  isPage: isFriendRequestPage,
  idOf: ({ id }) => id,
  ask: (direction) => ({ operation: 'requests.list', params: { direction } }),
};

export const notificationList: FriendList<FriendNotification, NotificationPage> = {
  domain: 'friend-notifications',
  limit: 20,
  isPage: isNotificationPage,
  idOf: ({ id }) => id,
  ask: (key) => ({ operation: 'notifications.list', params: key === 'unread' ? { unread: 'true' } : {} }),
};
