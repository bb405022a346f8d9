// The computer's own friends service: letters with people and assistants, and who may use which computer.
import { DAY } from '../../lib/clock';
import { CodedError, codedError } from '../../lib/coded-error';
import { fieldsOf, textOr, type JsonRecord } from '../../lib/json';
import { entryOf } from '../../lib/records';
import type { Person } from '../account/people';
import type { ComputerFacts } from '../cloud/computers';
import type { Dialect } from '../dialect/dialect';
import type { Society } from '../people/society';
import { json } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';

interface FriendsOptions {
  readonly dialect: Dialect;
  readonly facts: ComputerFacts;
  readonly people: () => readonly Person[];
  readonly society: Society;
  readonly now: () => number;
  readonly makeId: (prefix: string) => string;
}

/**
 * After five wrong tries in a row, `finish` refuses for 900,000 ms, which is 15 minutes from the
 * last wrong one.
 */
const TRIES = 5;
const LOCK_MS = 900_000;
/**
 * Lengths in days. A duration that is not listed here counts as 30 days in `begin`.
 */
const shareDays: Readonly<Record<string, number>> = { permanent: 36_500, 'half-year': 183, month: 30 };

/**
 * Typed as never, so callers can write `return fail(...)` and the compiler knows that the value
 * they checked exists afterwards. `enveloped` turns the thrown error into a reply.
 */
const fail = (code: string): never => {
  throw codedError(code);
};

/**
 * The ceremonies and the count of wrong tries live in this closure, so they last as long as the
 * bridge and are shared by its handlers.
 */
export function friendsBridge({ dialect, facts, people, society, now, makeId }: FriendsOptions): Readonly<Record<string, Handler>> {
  const { ties, post, computersOf, open, close } = society;
  const me = facts.ownerId;
  const personBy = (id: number) => people().find((person) => person.id === id);
  // Shares that were begun, by id. `until` is the deadline for finishing, while `days` is how long
  // the share itself will last.
  const ceremonies = new Map<string, { readonly peer: number; readonly days: number; readonly until: number; isDone: boolean }>();
  // One count for all ceremonies: beginning another share does not give fresh tries.
  let wrong = { count: 0, at: 0 };

  const friends = () =>
    ties.friendsOf(me).map(({ peer, remark }) => {
      const { nickname = '', orvoId = '', avatar = '' } = personBy(peer) ?? {};
      return { userId: String(peer), nickname, remark, orvoId, avatar };
    });
  // Each share is matched with the owner's present computers, so one whose computer is no longer
  // among them is left out.
  const openedBy = (owner: number) =>
    ties.openTo(me).flatMap((share) => {
      const computer = share.owner === owner ? computersOf(owner).find(({ id }) => id === share.computer) : undefined;
      if (computer === undefined) return [];
      return [{ deviceId: computer.id, name: computer.name, validUntil: share.until, reception: { capability: 'agent.session' } }];
    });

  /** Two accounts stand in the key of a conversation with a computer: its owner, and the owner again or whoever asks. */
  const keyTold = (key: string) => dialect.or('talks', key, () => key.replace(/^(device:\d+:)\d+/, `$1${me}`));
  // The way back from `keyTold`: the second account becomes the owner again, so `device:7:9` is
  // looked up as `device:7:7`. Keys of another form pass unchanged.
  const keyKept = (key: string) => key.replace(/^device:(\d+):\d+/, 'device:$1:$1');

  // `text` reads from the command's own params, not from the body around them.
  type Command = (text: (name: string) => string, params: JsonRecord) => unknown;
  const commands: Readonly<Record<string, Command>> = {
    list: () => ({ items: friends(), nextCursor: null }),
    'devices.list': (text) => ({ items: openedBy(Number(text('peer'))) }),
    'conversations.list': () => ({ items: post.conversations(me).map((one) => ({ ...one, conversation: keyTold(one.conversation) })) }),
    'messages.list': (text, { limit = 40, before = Infinity }) =>
      post.messages(me, keyKept(text('conversation')), { before: Number(before), limit: Number(limit) }),
    'messages.read': (text, { throughSeq }) => {
      post.read(me, keyKept(text('conversation')), Number(throughSeq));
    },
    send: (text) => {
      const to = Number(text('to'));
      if (!ties.areFriends(me, to)) fail('friend_unavailable');
      return { seq: post.write(me, to, text('text'), text('idempotencyKey')).seq };
    },
  };

  const begin = ({ text }: Call) => {
    const peer = Number(text('peer'));
    if (!ties.areFriends(me, peer)) fail('friend_unavailable');
    const id = makeId('share');
    // Ten minutes to finish; nothing is opened before that.
    const until = now() + 600_000;
    ceremonies.set(id, { peer, days: shareDays[text('duration')] ?? 30, until, isDone: false });
    // Keeps the first three digits and hides the next four: 12345678901 becomes 123****8901.
    const phoneMasked = personBy(me)?.phone.replace(/^(\d{3})\d{4}/, '$1****');
    return { id, ceremonyId: makeId('ceremony'), peerName: personBy(peer)?.nickname, phoneMasked, expiresAt: until };
  };
  const finish = ({ text }: Call) => {
    const ceremony = ceremonies.get(text('id'));
    // A cancelled or unknown id gets the same answer as one that ran out. The deadline itself
    // already counts as too late.
    if (ceremony === undefined || ceremony.until <= now()) return fail('share_expired');
    // Whoever heard no answer asks again.
    if (ceremony.isDone) return {};
    // Asked again because the friendship may have ended since `begin`.
    if (!ties.areFriends(me, ceremony.peer)) fail('friend_unavailable');
    // Stands before the password check, so even the right password is refused during the lock. A
    // refusal here leaves `wrong` alone and does not prolong the lock.
    if (wrong.count >= TRIES && now() - wrong.at < LOCK_MS) fail('account_locked');
    const owner = personBy(me);
    if (text('phone') !== owner?.phone || text('password') !== owner.password) {
      // A wrong try adds to the count only within 15 minutes of the one before. After four tries
      // and a pause of 16 minutes, the next is number 1 again. The fifth in a row still answers
      // `auth_failed`; the sixth meets the lock.
      wrong = { count: now() - wrong.at < LOCK_MS ? wrong.count + 1 : 1, at: now() };
      fail('auth_failed');
    }
    wrong = { count: 0, at: 0 };
    // Marks the ceremony, so that a repeated call returns above and does not open a second share.
    ceremony.isDone = true;
    // The days run from the finish, not from `begin`.
    open({ owner: me, peer: ceremony.peer, computer: facts.id, until: now() + ceremony.days * DAY });
    return {};
  };

  /** Answers in an envelope that says whether it went well. */
  const enveloped =
    (work: (call: Call) => unknown): Handler =>
    (call) => {
      // By a data channel only the owner comes; any other way says who it is.
      const { authorization, 'x-orvo-friend-owner': owner } = call.headers;
      // Refused before `work` runs, so a call for another owner changes nothing.
      if (authorization !== undefined && owner !== String(me)) return json({ ok: false, error: { code: 'friend_owner_mismatch' } }, 403);
      try {
        // Commands that return nothing answer null, since JSON would drop an undefined `data`.
        // `work` has to be synchronous: a rejected promise would not reach the catch below.
        const data = work(call) ?? null;
        return json(dialect.or('envelopes', { ok: true, data }, () => data));
      } catch (error) {
        // Only coded errors are answers for the client; anything else goes on to the caller.
        if (!(error instanceof CodedError)) throw error;
        return json({ ok: false, error: dialect.or('envelopes', { code: error.code }, ({ code }) => code) });
      }
    };

  return {
    'GET /agent/frends/chat/me': enveloped(() => ({
      devices: computersOf(me).map(({ id, name }) => ({
        deviceId: id,
        name,
        local: id === facts.id,
        revoked: false,
        canShare: true,
        shares: ties
          .openedBy(me)
          .filter(({ computer }) => computer === id)
          .map((share) => ({ id: share.id, revoked: false, localConfirmed: true, validUntil: share.until })),
      })),
    })),
    'POST /agent/frends/chat/prepare': enveloped(() => ({ ready: true })),
    'POST /agent/frends/command': enveloped(({ text, input }) => {
      const command = entryOf(commands, text('operation'));
      if (command === undefined) return fail('invalid_request');
      const params = fieldsOf(input['params']);
      return command((name) => textOr(params[name], ''), params);
    }),
    'POST /agent/frends/reception/send': enveloped(({ text }) => {
      // The part after the first slash is the receiver: `a/b` gives `b`, and without a slash it is
      // empty.
      const entry = post.instruct(me, text('to').split('/')[1] ?? '', text('text'), text('idempotencyKey'));
      return entry === undefined ? fail('friend_unavailable') : { seq: entry.seq };
    }),
    'POST /agent/frends/chat/share/client/begin': enveloped(begin),
    'POST /agent/frends/chat/share/client/finish': enveloped(finish),
    'POST /agent/frends/chat/share/client/cancel': enveloped(({ text }) => {
      // Deleting an unknown id does nothing. A later `finish` for this id answers `share_expired`.
      ceremonies.delete(text('id'));
    }),
    'POST /agent/frends/chat/share/revoke': enveloped(({ text }) => {
      close(text('id'));
    }),
  };
}
