import { fieldsOf, listOf, type JsonRecord } from '../../../lib/json';
import type { FriendOperation } from '../../../shared/friends/friend-commands';

/** So many letters are read at once. */
export const NEWEST = 40;

/** Names those of the user's own newest letters that say exactly this. */
export async function ownLettersSaying(
  bridgeCommand: (operation: FriendOperation, params: JsonRecord) => Promise<unknown>,
  conversation: string,
  words: string,
): Promise<readonly string[]> {
  const { items } = fieldsOf(await bridgeCommand('messages.list', { conversation, limit: NEWEST }));
  return listOf(items).flatMap((letter) => {
    const { seq, direction, text } = fieldsOf(letter);
    return direction === 'out' && text === words ? [String(seq)] : [];
  });
}
