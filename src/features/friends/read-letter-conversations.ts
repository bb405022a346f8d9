// With whom the user has written lately, as their computer knows it.
import { capText } from '../../../lib/cut-text';
import { fieldsOf, isNumber, isText, listOf, nameOr, numberOr, textOr } from '../../../lib/json';
import { readConversationKey } from './model/conversation-key';
import { readPerson, type Person } from './model/person';
import { formatMobileConversationPreview, LONGEST_PREVIEW } from './model/preview';
import type { Command } from './read-computers';

export interface LetterConversation extends Person {
  readonly key: string;
  /** The other person, or whoever owns the computer. */
  readonly person: string;
  /** The computer whose assistant it is with; null for a person. */
  readonly device: string | null;
  readonly preview: string;
  readonly at: unknown;
  readonly unread: number;
}

export const isLetterConversations = (value: unknown): value is readonly LetterConversation[] =>
  Array.isArray(value) &&
  value.map(fieldsOf).every((one) => {
    const texts = ['key', 'person', 'preview', 'nickname', 'remark', 'orvoId', 'avatar'];
    return texts.every((name) => isText(one[name])) && isNumber(one['unread']) && (one['device'] === null || isText(one['device']));
  });

/** Names are lost when the friends cannot be read; the list is not. */
export async function readLetterConversations(bridgeCommand: Command): Promise<readonly LetterConversation[]> {
  const [conversations, friends] = await Promise.all([
    bridgeCommand('conversations.list', { limit: 50 }),
    bridgeCommand('list', { limit: 100 }).catch(() => null),
  ]);
  const known = new Map(listOf(fieldsOf(friends)['items']).map((friend) => [fieldsOf(friend)['userId'], friend]));
  return listOf(fieldsOf(conversations)['items']).flatMap((item) => {
    const { conversation, createdAt, peer, unread } = fieldsOf(item);
    const to = readConversationKey(conversation);
    if (to === null) return [];
    const person = to.kind === 'person' ? to.person : nameOr(peer, to.owner);
    return [
      {
        key: textOr(conversation, ''),
        person,
        device: to.kind === 'device' ? to.device : null,
        ...readPerson(known.get(person)),
        preview: capText(formatMobileConversationPreview(item).trim(), LONGEST_PREVIEW),
        at: createdAt,
        unread: numberOr(unread, 0),
      },
    ];
  });
}
