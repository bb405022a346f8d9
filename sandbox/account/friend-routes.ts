// Friends over HTTP: the list, requests, invitations, blocked people and the bell.
import { textOr } from '../../lib/json';
import { portionOf, type Dialect } from '../dialect/dialect';
import type { News } from '../people/bell';
import type { FriendRequest, Invite } from '../people/requests';
import type { Society } from '../people/society';
import { json } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { Person } from './people';
import { refuse } from './refuse';

interface FriendRoutesOptions {
  readonly dialect: Dialect;
  readonly people: readonly Person[];
  readonly personOf: (call: Call) => Person;
  readonly society: Society;
}

const F = '/api/v1/user/friends';

/**
 * Sequence 7 becomes bell.7.v1. The read-all route takes the number back out of the second part,
 * so the two have to change together.
 */
const cursorAt = (sequence: number) => `bell.${sequence}.v1`;

export function friendRoutes({ dialect, people, personOf, society }: FriendRoutesOptions): Readonly<Record<string, Handler>> {
  const { ties, requests, bell, isOnline, computersOf } = society;
  /** A cursor names the last row that was read. */
  const page = <Row>(call: Call, rows: readonly Row[], nameOf: (row: Row) => string, field = 'cursor') => {
    // Reading goes on after the named row. A name that is not found gives -1 + 1 = 0, so an
    // unknown cursor starts again from the top instead of failing.
    const from = call.text(field) === '' ? 0 : rows.findIndex((row) => nameOf(row) === call.text(field)) + 1;
    const portion = portionOf(dialect, Number(call.text('limit') || 50));
    const items = rows.slice(from, from + portion);
    const last = items.at(-1);
    // The first way compares the rows themselves, which works because slice keeps the same
    // objects; an empty list has undefined on both sides and so ends. The other way takes any full
    // page as a sign of more: 50 rows at a limit of 50 then yield a cursor that leads to an empty
    // page.
    const hasMore = dialect.or('ends', last !== rows.at(-1), () => items.length === portion);
    return { items, nextCursor: last === undefined || !hasMore ? null : nameOf(last) };
  };
  const byId = (id: number) => people.find((person) => person.id === id);
  // Unknown ids give blank names instead of an error, so one missing person does not spoil a whole
  // list.
  const named = (id: number) => ({ name: byId(id)?.nickname ?? '', orvoId: byId(id)?.orvoId ?? '' });
  // For routes about one person, on the other hand, a number that fits nobody ends the call with
  // 404. Text that is no number becomes NaN and ends there too.
  const peerOf = (call: Call): Person => byId(Number(call.params['peer'])) ?? refuse(404, 'user_not_found', 'Nobody has this number.');
  const done = () => json();

  const friendRows = (id: number) =>
    ties.friendsOf(id).map(({ peer, remark, epoch, since }) => {
      const { nickname = '', avatar = '', orvoId = '' } = byId(peer) ?? {};
      return { userId: String(peer), nickname, avatar, orvoId, remark, epoch, createdAt: since };
    });
  // Both ends are named, since the same row serves incoming and outgoing requests.
  const requestRow = ({ id, requester, recipient, status, createdAt, expiresAt }: FriendRequest) => ({
    id,
    requesterId: String(requester),
    recipientId: String(recipient),
    requesterName: named(requester).name,
    recipientName: named(recipient).name,
    requesterOrvoId: named(requester).orvoId,
    recipientOrvoId: named(recipient).orvoId,
    status,
    createdAt,
    expiresAt,
  });
  // The token is left out: it is given only in the reply that creates the invitation. An unclaimed
  // invitation reports "0" as its claimer, not null.
  const inviteRow = ({ id, createdAt, expiresAt, revokedAt, claimedBy = 0 }: Invite) => ({
    id,
    createdAt,
    expiresAt,
    revokedAt: revokedAt ?? null,
    claimedBy: String(claimedBy),
  });
  // Fields not named here pass through as they are, so whatever is added to News reaches the
  // client as well.
  const newsRow = ({ peer, sequence, ...news }: News) => ({
    ...news,
    sequence: String(sequence),
    peerId: String(peer),
    peerName: named(peer).name,
    peerOrvoId: named(peer).orvoId,
  });
  // Takes the first row as the latest, so bell.of has to give the newest first. An empty bell
  // yields bell.0.v1.
  const bellFacts = (id: number) => ({
    unreadCount: bell.of(id).filter(({ read }) => !read).length,
    throughCursor: cursorAt(bell.of(id)[0]?.sequence ?? 0),
  });
  const answer =
    (status: 'accepted' | 'declined' | 'withdrawn'): Handler =>
    (call) => {
      // The service tells two failures apart: no such request for this person is a 404, one that
      // is no longer open a 409. Any other result counts as done.
      const result = requests.answer(personOf(call).id, call.params['id'] ?? '', status);
      if (result === 'not_found') refuse(404, 'friend_request_not_found', 'No such request.');
      return result === 'state' ? refuse(409, 'friend_request_state', 'It was answered before.') : done();
    };

  return {
    // This list and the blocked people take their cursor from the field "before"; the other pages
    // use "cursor".
    [`GET ${F}`]: (call) => json(page(call, friendRows(personOf(call).id), ({ userId }) => userId, 'before')),
    [`GET ${F}/search`]: (call) => {
      const query = call.text('q').toLowerCase();
      // A phone number must match as a whole, while part of an orvoId is enough. An empty query
      // therefore fits every friend in the second case. Filtering comes before paging, so pages
      // are cut from the matches.
      const fits = ({ userId, orvoId }: { readonly userId: string; readonly orvoId: string }) =>
        call.text('type') === 'phone' ? byId(Number(userId))?.phone === query : orvoId.toLowerCase().includes(query);
      return json(page(call, friendRows(personOf(call).id).filter(fits), ({ userId }) => userId));
    },
    [`GET ${F}/blocks`]: (call) => {
      // The names are looked up at each call, so a changed nickname shows at once.
      const rows = ties.blockedBy(personOf(call).id).map(({ peer, at }) => {
        const { name, orvoId } = named(peer);
        return { peerId: String(peer), peerName: name, peerOrvoId: orvoId, createdAt: at };
      });
      return json(page(call, rows, ({ peerId }) => peerId, 'before'));
    },
    [`GET ${F}/requests`]: (call) =>
      json(page(call, requests.of(personOf(call).id, call.text('direction')).map(requestRow), ({ id }) => id)),
    [`POST ${F}/requests/:id/accept`]: answer('accepted'),
    [`POST ${F}/requests/:id/decline`]: answer('declined'),
    [`POST ${F}/requests/:id/withdraw`]: answer('withdrawn'),

    [`GET ${F}/invites`]: (call) => json(page(call, requests.invitesOf(personOf(call).id).map(inviteRow), ({ id }) => id)),
    [`POST ${F}/invites`]: (call) => {
      const { id, token, expiresAt } = requests.invite(personOf(call).id);
      return json({ id, token, expiresAt });
    },
    [`POST ${F}/invites/claim`]: (call) => {
      // The claim ends in one of two refusals or in a status that is handed on to the client
      // unchanged.
      const status = requests.claim(personOf(call).id, call.text('token'));
      if (status === 'invalid') refuse(410, 'friend_invite_invalid', 'The invitation is used, old or withdrawn.');
      return status === 'unavailable' ? refuse(403, 'friend_unavailable', 'One has blocked the other.') : json({ status });
    },
    [`DELETE ${F}/invites/:id`]: (call) => {
      requests.revoke(personOf(call).id, call.params['id'] ?? '');
      return done();
    },

    [`GET ${F}/notifications`]: (call) => {
      const { id } = personOf(call);
      // Only the exact text "true" hides what was read; anything else keeps the whole bell.
      const rows = bell.of(id).filter(({ read }) => !read || call.text('unread') !== 'true');
      // Pages are cut from the raw news, where the sequence is still a number, and turned into
      // rows afterwards. The unread count beside them covers the whole bell, not just this page.
      const { items, nextCursor } = page(call, rows, ({ sequence }) => cursorAt(sequence));
      return json({ items: items.map(newsRow), nextCursor, ...bellFacts(id) });
    },
    [`GET ${F}/notifications/unread-count`]: (call) => json(bellFacts(personOf(call).id)),
    [`POST ${F}/notifications/read-all`]: (call) => {
      // From bell.7.v1 this takes 7. A missing or malformed cursor gives NaN, and as no comparison
      // with NaN holds, nothing is marked.
      const through = Number(call.text('throughCursor').split('.')[1]);
      // News that arrived after the client's cursor stays unread. The flag is set on the objects
      // that bell.of returns, so these have to be the bell's own and not copies.
      for (const news of bell.of(personOf(call).id)) if (news.sequence <= through) news.read = true;
      return done();
    },
    [`POST ${F}/notifications/:id/read`]: (call) => {
      // An id that is not in this person's bell marks nothing and still gets a normal reply.
      for (const news of bell.of(personOf(call).id)) if (news.id === call.params['id']) news.read = true;
      return done();
    },
    [`GET ${F}/devices`]: (call) =>
      json({ items: computersOf(personOf(call).id).map(({ id, name }) => ({ bundle: { deviceId: id }, name, revokedAt: null })) }),

    [`GET ${F}/:peer`]: (call) => {
      const { id } = personOf(call);
      // The peer is looked up among all people, so this also answers for someone who is not a
      // friend.
      const { id: peer, nickname, avatar, orvoId } = peerOf(call);
      return json({ userId: String(peer), nickname, avatar, remark: ties.remarkOf(id, peer), orvoId });
    },
    [`DELETE ${F}/:peer`]: (call) => {
      ties.part(personOf(call).id, peerOf(call).id);
      return done();
    },
    [`PUT ${F}/:peer/remark`]: (call) => {
      // A remark that is no text is taken as an empty one.
      ties.call(personOf(call).id, peerOf(call).id, textOr(call.input['remark'], ''));
      return done();
    },
    [`POST ${F}/:peer/block`]: (call) => {
      ties.block(personOf(call).id, peerOf(call).id);
      return done();
    },
    [`DELETE ${F}/:peer/block`]: (call) => {
      ties.unblock(personOf(call).id, peerOf(call).id);
      return done();
    },

    'GET /api/v1/user/search': (call) => {
      personOf(call);
      // Unlike the search among friends, this wants the whole orvoId, though in any case of
      // letters. People without one are passed over, or an empty query would find them all.
      const found = people.filter(({ orvoId }) => orvoId !== '' && orvoId.toLowerCase() === call.text('q').toLowerCase());
      return json({ items: found.map(({ id, orvoId }) => ({ user_id: id, orvo_id: orvoId })) });
    },
    'GET /api/v1/user/presence/:peer': (call) => {
      const { id } = personOf(call);
      const peer = peerOf(call).id;
      const visible = ties.areFriends(id, peer);
      // Presence is shown to friends only. For others both fields are false, so online says
      // nothing unless visible is true.
      return json({ online: visible && isOnline(peer), visible });
    },
  };
}
