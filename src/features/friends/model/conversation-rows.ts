// Letters as the rows of their conversation. Whatever a friend writes is a text, unless it is exactly a card about computers.
import { fieldsOf, isName, isNumber, isText } from '../../../../lib/json';
import { announcedFiles } from '../../../../shared/friends/group-files';
import { decodeShareCard } from '../../../../shared/friends/share-card';
import { formatMobileDeliveryStatus, type DeliveryLabel } from './delivery-label';

type ShareState = 'approved' | 'denied';

export type LetterRow = { readonly id: string; readonly at: unknown } & (
  | { readonly kind: 'event'; readonly isOpened: boolean }
  | { readonly kind: 'result'; readonly state: ShareState; readonly devices: readonly string[] }
  | {
      readonly kind: 'request';
      readonly cardId: string;
      readonly isOwn: boolean;
      readonly reason: string;
      /** Null while nobody has answered. */
      readonly answer: ShareState | null;
    }
  | {
      readonly kind: 'text';
      /** Null when the copy was too old to keep. */
      readonly text: string | null;
      readonly byAgent: boolean;
      /** Of the user's own letters. */
      readonly delivery: DeliveryLabel | null;
    }
);

/** Both in the order of the conversation, oldest first. */
export function conversationRows(letters: readonly unknown[]): readonly LetterRow[] {
  const cards = letters.map((letter) => {
    const { direction, text } = fieldsOf(letter);
    return { isOwn: direction === 'out', card: direction === 'event' || !isText(text) ? null : decodeShareCard(text) };
  });
  /** Nobody answers their own request. To refuse it after all, on another phone, takes nothing back: the computer stays shared. */
  const answerTo = (id: string, isOwn: boolean): ShareState | null => {
    const answers = cards.flatMap(({ card, isOwn: isOwnAnswer }) =>
      card?.kind === 'result' && card.id === id && isOwnAnswer !== isOwn ? card.state : [],
    );
    return answers.includes('approved') ? 'approved' : (answers[0] ?? null);
  };
  return letters.map((letter, index): LetterRow => {
    const { seq, direction, eventKind, text, senderRole, createdAt } = fieldsOf(letter);
    const place = { id: isNumber(seq) || isName(seq) ? String(seq) : `at ${index}`, at: createdAt };
    if (direction === 'event') return { ...place, kind: 'event', isOpened: eventKind === 'friend.device.available' };
    const { card = null, isOwn = false } = cards[index] ?? {};
    if (card?.kind === 'result') return { ...place, kind: 'result', state: card.state, devices: card.devices ?? [] };
    if (card !== null) return { ...place, kind: 'request', cardId: card.id, isOwn, reason: card.reason, answer: answerTo(card.id, isOwn) };
    return {
      ...place,
      kind: 'text',
      text: isText(text) ? announcedFiles(text) : null,
      byAgent: !isOwn && senderRole === 'agent',
      delivery: isOwn ? formatMobileDeliveryStatus(letter) : null,
    };
  });
}
