import { fieldsOf, idOf } from '../../../lib/json';
import { isRefusal } from '../../../lib/write-or-find';
import type { AccountCalls } from '../control-plane/account/account-calls';

const becomes = { accept: 'accepted', decline: 'declined' } as const;

/** Answers what somebody has sent a card about. The same answer may have been given on another phone: then it holds. */
export async function answerCard({ ask, write }: AccountCalls, peer: string, id: string, answer: keyof typeof becomes): Promise<void> {
  const look = async () => {
    const cards = (await ask((calls) => calls.getCardsWith(peer))).map(fieldsOf);
    return cards.find((card) => idOf(card['id']) === id && card['status'] === becomes[answer]);
  };
  try {
    await write<unknown>((calls) => (answer === 'accept' ? calls.acceptCard(id) : calls.declineCard(id)), look);
  } catch (error) {
    if (!isRefusal(error) || (await look().catch(() => undefined)) === undefined) throw error;
  }
}
