// Messages that the account service itself keeps: texts, invitations to rooms, recommended apps.
import { fieldsOf, isNumber, parseJson } from '../../lib/json';
import type { Ties } from './ties';

/**
 * One card belongs to one recipient. Only progress and status change after it is made.
 */
export interface Card {
  readonly id: string;
  readonly from: number;
  readonly to: number;
  readonly type: string;
  readonly text: string;
  readonly payload: string;
  readonly createdAt: number;
  /** Infinity for no end. */
  readonly expiresAt: number;
  /**
   * JSON text with joined and total for an app-invite, empty for the other types that send makes.
   */
  progress: string;
  status: 'delivered' | 'read' | 'accepted' | 'declined';
}

/**
 * One order for many recipients. A lastsMs of zero or less means that the cards never end.
 */
type NewCard = Pick<Card, 'from' | 'type' | 'text' | 'payload'> & { readonly to: readonly number[]; readonly lastsMs: number };

interface CardsOptions {
  readonly now: () => number;
  readonly makeId: () => string;
  readonly ties: Ties;
  readonly knows: (person: number) => boolean;
  /** Hears of each card. */
  readonly arrived: (card: Card) => void;
}

export type Cards = ReturnType<typeof createCards>;

const types = ['app-invite', 'app-share', 'text', 'file', 'agent-share', 'contact-card'];
const MOST_RECIPIENTS = 50;

export function createCards({ now, makeId, ties, knows, arrived }: CardsOptions) {
  const cards: Card[] = [];
  // The end itself is already too late: a card with expiresAt 5000 is over when now() gives 5000.
  const isOver = ({ expiresAt }: Card) => expiresAt <= now();

  /** Why a card cannot go out. */
  const refusalOf = ({ from, to, type, payload }: NewCard): string | undefined => {
    // The first check that fails decides the code, so a list of 60 people that includes the sender
    // gives cannot_card_self and not card_too_many_recipients.
    if (to.includes(from)) return 'cannot_card_self';
    if (to.length > MOST_RECIPIENTS) return 'card_too_many_recipients';
    if (!types.includes(type)) return 'card_type_invalid';
    // An empty payload passes. Arrays pass too, because typeof calls them objects, while a bare
    // number does not.
    if (payload !== '' && typeof parseJson(payload) !== 'object') return 'card_payload_invalid';
    // The length is tested by itself because every() is true for an empty list.
    if (to.length === 0 || !to.every(knows)) return 'user_not_found';
    if (to.some((peer) => ties.areApart(from, peer))) return 'cards_from_friends_only';
    return to.every((peer) => ties.areFriends(from, peer)) ? undefined : 'card_not_friend';
  };

  return {
    isOver,
    /** The card, or the code of what is wrong with it. */
    send({ from, to, lastsMs, ...card }: NewCard): Card | string {
      // One unfit recipient stops the whole order, and nothing is stored for the others.
      const refusal = refusalOf({ from, to, lastsMs, ...card });
      if (refusal !== undefined) return refusal;
      // Three recipients give {"joined":0,"total":3}, and each of their cards keeps its own copy
      // of that text.
      const progress = card.type === 'app-invite' ? JSON.stringify({ joined: 0, total: to.length }) : '';
      const facts = { ...card, from, progress, createdAt: now(), expiresAt: lastsMs > 0 ? now() + lastsMs : Infinity };
      const sent = to.map((peer): Card => ({ ...facts, id: makeId(), to: peer, status: 'delivered' }));
      // All cards are stored before the first one is announced, so a listener can already find and
      // answer them.
      cards.push(...sent);
      for (const one of sent) arrived(one);
      // The caller gets the first card only. The fallback is for the type checker, as an empty
      // list was refused above.
      return sent[0] ?? 'user_not_found';
    },
    /** One from before the world began. */
    recall(card: Omit<Card, 'id'>) {
      // Skips the checks of send and does not call arrived, so nobody reacts to it.
      cards.push({ id: makeId(), ...card });
    },
    /** Oldest first. */
    between: (one: number, other: number) =>
      cards.filter(({ from, to }) => (from === one && to === other) || (from === other && to === one)),
    of: (person: number) => cards.filter(({ from, to }) => from === person || to === person),
    read(person: number, peer: number) {
      // Only delivered cards move to read, or reading would wipe out an accepted or declined.
      for (const card of cards) if (card.to === person && card.from === peer && card.status === 'delivered') card.status = 'read';
    },
    answer(person: number, id: string, answer: 'accepted' | 'declined'): string | undefined {
      const card = cards.find((one) => one.id === id);
      if (card === undefined) return 'card_not_found';
      if (card.to !== person) return 'card_forbidden';
      // Expiry comes before the state, so a card accepted in time still reports card_expired once
      // its end has passed. A card may be answered from delivered or read, but only once.
      if (isOver(card)) return 'card_expired';
      if (card.status === 'accepted' || card.status === 'declined') return 'card_invalid_state';
      card.status = answer;
      const { joined, total } = fieldsOf(parseJson(card.progress));
      // Joined goes from 0 to 1 on this card alone, and the cards of other recipients keep their
      // count. Without a numeric joined the progress stays as it was.
      if (answer === 'accepted' && isNumber(joined)) card.progress = JSON.stringify({ joined: joined + 1, total });
      return undefined;
    },
    /** An app tells how many have joined. */
    update(from: number, id: string, progress: { readonly joined: number; readonly total: number }): boolean {
      const card = cards.find((one) => one.id === id && one.from === from);
      if (card !== undefined) card.progress = JSON.stringify(progress);
      return card !== undefined;
    },
  };
}
