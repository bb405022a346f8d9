// What two people, or somebody and a computer's assistant, have said: letters through the user's own computer, else cards.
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
  readonly readCards: (peer: string) => Promise<readonly unknown[]>;
}

export type Talk =
  | {
      readonly kind: 'letters';
      readonly rows: readonly LetterRow[];
      /** Up to where they count as read; 0 for nowhere. */
      readonly through: number;
      /** The user's own, which a friend may be offered. */
      readonly computers: readonly OwnComputer[];
    }
  | {
      readonly kind: 'cards';
      readonly cards: readonly AccountCard[];
      /** The computer is connected and has no friends' service: whatever is written goes by cards as well. */
      readonly lacksService: boolean;
    };

const withNewest = <Row extends { readonly id: string }>(rows: readonly Row[], newest: readonly Row[]): readonly Row[] => [
  ...rows.filter(({ id }) => newest.every((row) => row.id !== id)),
  ...newest,
];

/** What has just been sent stands there before it is read, and then under the same id. */
export function withSent(talk: Talk, way: Talk['kind'], text: string, reply: unknown, now: number): Talk {
  if (talk.kind !== way) return talk;
  if (talk.kind === 'cards')
    return {
      ...talk,
      cards: withNewest(
        talk.cards,
        [readAccountCard(reply)].filter((card) => card !== null),
      ),
    };
  const letter = { seq: `sent ${now}`, ...fieldsOf(reply), direction: 'out', text, createdAt: now };
  return { ...talk, rows: withNewest(talk.rows, conversationRows([letter])) };
}

interface Wanted {
  readonly key: string;
  /** Whose cards are read where there are no letters; null where there can be none. */
  readonly peer: string | null;
  /** A friend's cards also stand in for letters that cannot be read, an assistant's do not. */
  readonly isPerson: boolean;
  readonly isConnected: boolean;
}

const isWithoutService = (error: unknown) => fieldsOf(error)['status'] === 404;

export async function readTalk(doors: Doors, { key, peer, isPerson, isConnected }: Wanted, now: number): Promise<Talk> {
  const readCards = async (lacksService: boolean): Promise<Talk> => {
    if (peer === null) throw codedError('pc_bridge_offline');
    const records = await doors.readCards(peer);
    return { kind: 'cards', cards: records.flatMap((record) => readAccountCard(record) ?? []), lacksService };
  };
  if (!isConnected) return readCards(false);
  const [me, letters] = await Promise.allSettled([
    doors.askBridge('chat/me'),
    doors.bridgeCommand('messages.list', { conversation: key, limit: NEWEST }),
  ]);
  if (letters.status === 'fulfilled') {
    const { items, through } = fieldsOf(letters.value);
    const computers = me.status === 'fulfilled' ? computersOf(me.value, now) : [];
    return { kind: 'letters', rows: conversationRows([...listOf(items)].reverse()), through: isWhole(through) ? through : 0, computers };
  }
  const lacksService = me.status === 'rejected' && isWithoutService(me.reason);
  if (!isPerson && !lacksService) throw letters.reason;
  return readCards(lacksService);
}
