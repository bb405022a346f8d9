// The computers that one can talk to: one's own, and those that friends have opened.
import { fieldsOf, isName, isTime, listOf, textOr, type JsonRecord } from '../../../lib/json';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import type { AskBridge } from './letters';
import { readPerson, type Person } from './model/person';

export type Command = (operation: FriendOperation, params?: JsonRecord) => Promise<unknown>;

export interface OwnComputer {
  readonly deviceId: string;
  readonly name: string;
  /** The one through which the phone is connected. */
  readonly local: boolean;
  readonly canShare: boolean;
  /** How many of its shares are in force. */
  readonly shares: number;
}

export interface FriendsComputers extends Person {
  readonly userId: string;
  readonly devices: readonly { readonly deviceId: string; readonly name: string; readonly hasAgent: boolean }[];
}

const itemsOf = (reply: unknown) => listOf(fieldsOf(reply)['items']).map(fieldsOf);
const isAhead = (time: unknown, now: number) => isTime(time) && time > now;

const isInForce = (share: unknown, now: number) => {
  const { revoked, localConfirmed, validUntil } = fieldsOf(share);
  return revoked !== true && localConfirmed === true && isAhead(validUntil, now);
};

export async function readOwnComputers(askBridge: AskBridge, now: number): Promise<readonly OwnComputer[]> {
  await askBridge('chat/prepare', {}).catch(() => undefined);
  return computersOf(await askBridge('chat/me'), now);
}

/** What the computer says of its owner's. */
export const computersOf = (me: unknown, now: number): readonly OwnComputer[] =>
  listOf(fieldsOf(me)['devices'])
    .map(fieldsOf)
    .flatMap(({ deviceId, name, local, revoked, canShare, shares }) =>
      !isName(deviceId) || revoked === true
        ? []
        : [
            {
              deviceId,
              name: textOr(name, '') || deviceId,
              local: local === true,
              canShare: canShare === true,
              shares: listOf(shares).filter((share) => isInForce(share, now)).length,
            },
          ],
    );

/** Names the shares of the owner's computers, so that a new one can be told from those before. */
export const sharesInForce = (me: unknown, now: number): readonly string[] =>
  listOf(fieldsOf(me)['devices'])
    .map(fieldsOf)
    .flatMap(({ deviceId, shares }) =>
      listOf(shares).flatMap((share) => {
        const { id, validUntil } = fieldsOf(share);
        return isInForce(share, now) ? [JSON.stringify([deviceId, id, validUntil])] : [];
      }),
    );

/** The computers that were opened to somebody since there were only these shares. */
export const openedSince = (before: readonly string[], me: unknown, now: number): readonly string[] =>
  sharesInForce(me, now)
    .filter((share) => !before.includes(share))
    .map((share) => (JSON.parse(share) as readonly [string])[0]);

/** What the account service knows of them while none can be asked. */
export async function readRegisteredComputers(friendCommand: Command): Promise<readonly OwnComputer[]> {
  return itemsOf(await friendCommand('devices.list')).flatMap(({ bundle, name, revokedAt }) => {
    const { deviceId } = fieldsOf(bundle);
    if (!isName(deviceId) || Boolean(revokedAt)) return [];
    return [{ deviceId, name: textOr(name, '') || deviceId, local: false, canShare: false, shares: 0 }];
  });
}

/** Each of them is a question of its own. */
const MOST_FRIENDS = 12;

/** Whoever cannot be asked about keeps what was known; fails when that is everybody. */
export async function readFriendsComputers(
  bridgeCommand: Command,
  now: number,
  known: readonly FriendsComputers[],
): Promise<readonly FriendsComputers[]> {
  const found: FriendsComputers[] = [];
  const failures: unknown[] = [];
  const friends = itemsOf(await bridgeCommand('list', { limit: 50 })).slice(0, MOST_FRIENDS);
  for (const friend of friends) {
    const userId = textOr(friend['userId'], '');
    try {
      const devices = itemsOf(await bridgeCommand('devices.list', { peer: userId })).flatMap(({ deviceId, name, validUntil, reception }) =>
        isName(deviceId) && isAhead(validUntil, now)
          ? [{ deviceId, name: textOr(name, '') || deviceId, hasAgent: fieldsOf(reception)['capability'] === 'agent.session' }]
          : [],
      );
      if (devices.length > 0) found.push({ userId, ...readPerson(friend), devices });
    } catch (error) {
      failures.push(error);
      found.push(...known.filter((other) => other.userId === userId));
    }
  }
  if (failures.length > 0 && failures.length === friends.length) throw failures[0];
  return found;
}
