// What two people, or somebody and a computer's assistant, have said: letters, which the user's own computer knows, and cards, which the
// account service has carried while that was away.
import { codedError } from '../../../lib/coded-error';
import { fieldsOf, isWhole, listOf, type JsonRecord } from '../../../lib/json';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import type { AskBridge } from './letters';
import { readAccountCard, type AccountCard } from './model/account-card';
import { conversationRows, type LetterRow } from './model/conversation-rows';
import { NEWEST } from './own-letters';
import { computersOf, type OwnComputer } from './read-computers';

interface Doors {
  readonly askBridge: AskBridge;
  readonly bridgeCommand: (operation: FriendOperation, params?: JsonRecord) => Promise<unknown>;
}

export interface Letters {
  /** Oldest first. */
  readonly rows: readonly LetterRow[];
  /** Up to where they count as read; 0 for nowhere. */
  readonly through: number;
  /** The user's own, which a friend may be offered. */
  readonly computers: readonly OwnComputer[];
}

const SERVICE_MISSING = 'friends_service_missing';

/** The computer is connected and knows no friends: whatever is written goes by cards. */
export const lacksFriendsService = (error: unknown): boolean => fieldsOf(error)['code'] === SERVICE_MISSING;

export async function readLetters({ askBridge, bridgeCommand }: Doors, key: string, now: number): Promise<Letters> {
  const [me, letters] = await Promise.allSettled([
    askBridge('chat/me'),
    bridgeCommand('messages.list', { conversation: key, limit: NEWEST }),
  ]);
  if (letters.status === 'rejected')
    throw me.status === 'rejected' && fieldsOf(me.reason)['status'] === 404 ? codedError(SERVICE_MISSING) : letters.reason;
  const { items, through } = fieldsOf(letters.value);
  return {
    rows: conversationRows([...listOf(items)].reverse()),
    through: isWhole(through) ? through : 0,
    computers: me.status === 'fulfilled' ? computersOf(me.value, now) : [],
  };
}

export const readCards = (records: readonly unknown[]): readonly AccountCard[] =>
  records.flatMap((record) => readAccountCard(record) ?? []);

const withNewest = <Row extends { readonly id: string }>(rows: readonly Row[], newest: readonly Row[]): readonly Row[] => [
  ...rows.filter(({ id }) => newest.every((row) => row.id !== id)),
  ...newest,
];

/** What has just been sent stands there before it is read, and then under the same id. */
export function withSentLetter(letters: Letters, text: string, reply: unknown, now: number): Letters {
  const letter = { seq: `sent ${now}`, ...fieldsOf(reply), direction: 'out', text, createdAt: now };
  return { ...letters, rows: withNewest(letters.rows, conversationRows([letter])) };
}
export const withSentCard = (cards: readonly AccountCard[], reply: unknown): readonly AccountCard[] =>
  withNewest(cards, readCards([reply]));
