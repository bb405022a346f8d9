import { fieldsOf, listOf, type JsonRecord } from '../../../lib/json';
import type { FriendOperation } from '../../../shared/friends/friend-commands';

/** So many letters are read at once. */
export const NEWEST = 40;

/** Of the user's own newest letters those that say exactly this. */
export async function ownLettersSaying(
  bridgeCommand: (operation: FriendOperation, params: JsonRecord) => Promise<unknown>,
  conversation: string,
  words: string,
) {
  const { items } = fieldsOf(await bridgeCommand('messages.list', { conversation, limit: NEWEST }));
  return listOf(items).flatMap((letter) => {
    const { seq, direction, text } = fieldsOf(letter);
    return direction === 'out' && text === words ? [{ id: String(seq) }] : [];
  });
}
