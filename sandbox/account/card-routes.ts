// The messages that the account service keeps, over HTTP. Times are in seconds here.
import { listOf } from '../../lib/json';
import type { Card } from '../people/cards';
import type { Society } from '../people/society';
import { json } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { Person } from './people';
import { refuse } from './refuse';

interface CardRoutesOptions {
  readonly people: readonly Person[];
  readonly personOf: (call: Call) => Person;
  readonly society: Pick<Society, 'cards' | 'ties'>;
}

/**
 * Turns the refusal codes of the card service into HTTP statuses. A code that is not listed here
 * goes out as 400, so a new one needs a row only if it should differ.
 */
const statusOf: Readonly<Record<string, number>> = {
  cannot_card_self: 400,
  card_type_invalid: 400,
  card_payload_invalid: 400,
  card_too_many_recipients: 400,
  card_not_friend: 403,
  cards_from_friends_only: 403,
  card_forbidden: 403,
  user_not_found: 404,
  card_not_found: 404,
  card_invalid_state: 409,
  card_expired: 410,
};
const fail = (code: string) => refuse(statusOf[code] ?? 400, code, 'The card was not taken.');
/**
 * Rounds down, so 1999 ms become 1.
 */
const seconds = (ms: number) => Math.floor(ms / 1000);

export function cardRoutes({ people, personOf, society: { cards, ties } }: CardRoutesOptions): Readonly<Record<string, Handler>> {
  // The same card looks different from each end, hence the viewer. An expired card is reported as
  // such whatever its stored status, which stays untouched.
  const row = (card: Card, viewer: number) => ({
    id: card.id,
    type: card.type,
    text: card.text,
    payload: card.payload,
    progress: card.progress,
    incoming: card.to === viewer,
    expired: cards.isOver(card),
    status: cards.isOver(card) ? 'expired' : card.status,
    created_at: seconds(card.createdAt),
  });
  const conversation = (viewer: number, peer: number) => {
    const own = cards.between(viewer, peer);
    // Counts on cards.between giving the oldest first. With no cards, the time falls back to 0 and
    // the last card to null.
    const newest = own.at(-1);
    // A peer who is not among the people still gets a row, with blank names.
    const { nickname = '', avatar = '', orvoId = '' } = people.find(({ id }) => id === peer) ?? {};
    return {
      peer_id: String(peer),
      nickname,
      avatar,
      orvo_id: orvoId,
      remark: ties.remarkOf(viewer, peer),
      updated_at: seconds(newest?.createdAt ?? 0),
      unread_count: own.filter(({ to, status }) => to === viewer && status === 'delivered').length,
      last_card: newest === undefined ? null : { type: newest.type, text: newest.text },
    };
  };
  const answer =
    (status: 'accepted' | 'declined'): Handler =>
    (call) => {
      // No result means that the answer was taken; otherwise the result is the code of the
      // refusal.
      const refusal = cards.answer(personOf(call).id, call.params['id'] ?? '', status);
      return refusal === undefined ? json() : fail(refusal);
    };

  return {
    'GET /api/v1/user/cards/conversations': (call) => {
      const { id } = personOf(call);
      // The peer is whichever end is not the caller, and the set leaves one entry for each,
      // however many cards went back and forth.
      const peers = new Set(cards.of(id).map(({ from, to }) => (from === id ? to : from)));
      // Compares whole seconds, so conversations within the same second keep the order in which
      // their peers turned up.
      const rows = [...peers].map((peer) => conversation(id, peer)).sort((a, b) => b.updated_at - a.updated_at);
      return json({ items: rows });
    },
    'GET /api/v1/user/cards/with/:peer': (call) => {
      const { id } = personOf(call);
      // Text that is no number becomes NaN, which equals no id and so ends as an unknown user.
      const peer = Number(call.params['peer']);
      if (!people.some((person) => person.id === peer)) fail('user_not_found');
      return json({ items: cards.between(id, peer).map((card) => row(card, id)) });
    },
    'POST /api/v1/user/cards': (call) => {
      const { id } = personOf(call);
      // The names must stay in the order of the variables on the left. The function is passed
      // without its object, so text must not depend on this.
      const [type, text, payload] = ['type', 'text', 'payload'].map(call.text) as [string, string, string];
      // The client sends seconds and the service takes milliseconds: 60 becomes 60,000, and a
      // missing value 0.
      const lastsMs = Number(call.input['expires_in'] ?? 0) * 1000;
      const card = cards.send({ from: id, to: listOf(call.input['to']).map(Number), type, text, payload, lastsMs });
      // A string is a refusal code, anything else the new card, shown as its sender sees it.
      return typeof card === 'string' ? fail(card) : json(row(card, id));
    },
    'POST /api/v1/user/cards/read-with': (call) => {
      cards.read(personOf(call).id, Number(call.input['peer_id']));
      return json();
    },
    'POST /api/v1/user/cards/:id/accept': answer('accepted'),
    'POST /api/v1/user/cards/:id/decline': answer('declined'),
  };
}
