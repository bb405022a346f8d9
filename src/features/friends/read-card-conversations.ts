import { capText } from '../../../lib/cut-text';
import { fieldsOf, isRecord, isText, trimmedOf } from '../../../lib/json';
import type { AccountCalls } from '../control-plane/account/account-calls';
import { LONGEST_PREVIEW } from './model/preview';

/** With whom the user has exchanged cards, as the account service knows it; of the last card no more than a list shows. */
export async function readCardConversations(ask: AccountCalls['ask']): Promise<readonly unknown[]> {
  const conversations = await ask((calls) => calls.getCardConversations('friend'));
  return conversations.map((conversation) => {
    const { last_card: card } = fieldsOf(conversation);
    if (!isRecord(card) || !isText(card['text'])) return conversation;
    return { ...fieldsOf(conversation), last_card: { type: card['type'], text: capText(trimmedOf(card['text']), LONGEST_PREVIEW) } };
  });
}
