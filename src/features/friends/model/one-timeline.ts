// A conversation has letters, and cards from when a computer was away. They are read as one.
import { isTime } from '../../../../lib/json';
import type { AccountCard } from './account-card';
import type { LetterRow } from './conversation-rows';

export type TalkRow = LetterRow | { readonly id: string; readonly kind: 'card'; readonly card: AccountCard };

/** Both keep their own order. */
function weave<Row, Other>(
  rows: readonly Row[],
  others: readonly Other[],
  goesBefore: (other: Other, row: Row) => boolean,
): readonly (Row | Other)[] {
  const left = [...others];
  const before = (row: Row) => {
    const end = left.findIndex((other) => !goesBefore(other, row));
    return left.splice(0, end < 0 ? left.length : end);
  };
  return [...rows.flatMap((row) => [...before(row), row]), ...left];
}

/** Oldest first. A letter without a time stays behind the one before it. */
export function oneTimeline(letters: readonly LetterRow[], cards: readonly AccountCard[]): readonly TalkRow[] {
  const others = [...cards].sort((one, other) => one.at - other.at).map((card) => ({ id: `card ${card.id}`, kind: 'card', card }) as const);
  return weave(letters, others, ({ card }, { at }) => isTime(at) && card.at < at);
}

/** A conversation in the list of them. */
export interface TalkLine {
  readonly key: string;
  /** Of the last word, in milliseconds. */
  readonly at: unknown;
  readonly unread: number;
}

/** Newest first, as both lists are. A person in both has one line: that of the newest message, with all that is unread counted. */
export function oneList<Line extends TalkLine>(byLetters: readonly Line[], byCards: readonly Line[]): readonly Line[] {
  const isOlder = ({ at }: Line, card: Line) => isTime(at) && isTime(card.at) && at < card.at;
  const letters = new Map(byLetters.map((line) => [line.key, line]));
  const cards = byCards.flatMap((card) => {
    const letter = letters.get(card.key);
    const unread = card.unread + (letter?.unread ?? 0);
    if (letter !== undefined && !isOlder(letter, card)) {
      letters.set(card.key, { ...letter, unread });
      return [];
    }
    letters.delete(card.key);
    return [{ ...card, unread }];
  });
  return weave([...letters.values()], cards, (card, letter) => isOlder(letter, card));
}
