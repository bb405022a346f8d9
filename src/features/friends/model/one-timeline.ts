// Letters and cards are two ways of one conversation: whoever reads it need not know which computer slept when.
import { isTime } from '../../../../lib/json';
import type { AccountCard } from './account-card';
import type { LetterRow } from './conversation-rows';

export type TalkRow = LetterRow | { readonly id: string; readonly kind: 'card'; readonly card: AccountCard };

/** Both keep their own order. */
export function weave<Row, Other>(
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
