// Whether a friend command was done whose answer never came.
import { codedError } from '../../../lib/coded-error';
import { fieldsOf, isText, type JsonRecord } from '../../../lib/json';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import type { Command } from './read-computers';

const LARGEST_PAGE = 100;
const MOST_PAGES = 20;

/** Looks through a list to its end: who is missing from one page may stand on the next. */
async function findIn(ask: Command, list: FriendOperation, isIt: (entry: JsonRecord) => boolean, params: JsonRecord = {}) {
  let next: JsonRecord = {};
  for (let left = MOST_PAGES; left > 0; left--) {
    const { items, nextCursor } = fieldsOf(await ask(list, { ...params, ...next, limit: LARGEST_PAGE }));
    if (!Array.isArray(items)) break;
    const found = items.map(fieldsOf).find(isIt);
    if (found !== undefined || !nextCursor) return found;
    next = { cursor: nextCursor };
  }
  throw codedError('list_not_read_to_its_end');
}

type Look = (ask: Command, params: JsonRecord) => Promise<boolean>;

/** Answered before, on another phone or by a press whose answer was lost. */
const hasBecome =
  (status: string, direction: 'incoming' | 'outgoing'): Look =>
  async (ask, { id }) => {
    const request = await findIn(ask, 'requests.list', (one) => one['id'] === id, { direction });
    if (request === undefined) throw codedError('request_not_listed');
    return request['status'] === status;
  };

/** Null where nobody can see it: a new invitation stands in its answer alone, and one that was claimed is told to the inviter. */
const looks = {
  add: null,
  remove: async (ask, { peer }) => (await findIn(ask, 'list', ({ userId }) => userId === peer)) === undefined,
  remark: async (ask, { peer, name }) => fieldsOf(await ask('show', { peer }))['remark'] === (isText(name) ? name.trim() : name),
  // Whoever is missing among the friends may have left by themselves.
  block: async (ask, { peer }) => (await findIn(ask, 'blocked.list', ({ peerId }) => peerId === peer)) !== undefined,
  unblock: async (ask, { peer }) => (await findIn(ask, 'blocked.list', ({ peerId }) => peerId === peer)) === undefined,
  'requests.accept': hasBecome('accepted', 'incoming'),
  'requests.decline': hasBecome('declined', 'incoming'),
  'requests.withdraw': hasBecome('withdrawn', 'outgoing'),
  'invite.create': null,
  async 'invite.revoke'(ask, { id }) {
    const invitation = await findIn(ask, 'invite.list', (one) => one['id'] === id);
    return invitation === undefined || Boolean(invitation['revokedAt']);
  },
  'notifications.read': async (ask, { id }) =>
    (await findIn(ask, 'notifications.list', (one) => one['id'] === id, { unread: 'true' })) === undefined,
  async 'notifications.read-all'(ask) {
    const { unreadCount } = fieldsOf(await ask('notifications.unread-count'));
    // What is unread may have come since.
    if (unreadCount !== 0) throw codedError('notifications_unread');
    return true;
  },
} as const satisfies Partial<Record<FriendOperation, Look | null>>;

/** What changes something at the account service. */
export type FriendChange = keyof typeof looks;

export const isFriendChange = (operation: FriendOperation): operation is FriendChange => Object.hasOwn(looks, operation);

/** For `writeOrFind`. */
export function findFriendChange(ask: Command, operation: FriendChange, params: JsonRecord) {
  const look = looks[operation];
  return look === null ? undefined : async () => ((await look(ask, params)) ? null : undefined);
}
