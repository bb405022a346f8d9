import { fieldsOf, listOf, type JsonRecord } from '../../../lib/json';
import { writeOrFind } from '../../../lib/write-or-find';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import { personKey } from './model/conversation-key';

type BridgeCommand = (operation: FriendOperation, params: JsonRecord, directOnly?: boolean) => Promise<unknown>;

/** How many letters are read at once. */
export const NEWEST = 40;

/** Names those of the user's own newest letters that say exactly this. */
export async function ownLettersSaying(bridgeCommand: BridgeCommand, conversation: string, words: string): Promise<readonly string[]> {
  const { items } = fieldsOf(await bridgeCommand('messages.list', { conversation, limit: NEWEST }));
  return listOf(items).flatMap((letter) => {
    const { seq, direction, text } = fieldsOf(letter);
    return direction === 'out' && text === words ? [String(seq)] : [];
  });
}

interface RequestLetter {
  readonly to: string;
  /** It names its request: no other letter says the same. */
  readonly text: string;
  readonly idempotencyKey: string;
}

/** Asks for the use of a computer, or answers that. `directOnly`: not through the cloud, which could read it. */
export const writeOfRequest = (bridgeCommand: BridgeCommand, letter: RequestLetter, directOnly = false): Promise<unknown> =>
  writeOrFind<unknown>({
    write: () => bridgeCommand('send', { ...letter }, directOnly),
    find: async () => (await ownLettersSaying(bridgeCommand, personKey(letter.to), letter.text))[0],
  });
