// How two people become friends: an invitation makes a request, and only the one who invited can accept it.
import { DAY } from '../../lib/clock';
import type { Random } from '../../lib/random';
import type { Bell } from './bell';
import type { Ties } from './ties';

export interface FriendRequest {
  readonly id: string;
  readonly requester: number;
  readonly recipient: number;
  readonly createdAt: number;
  /**
   * The first moment at which the request no longer counts: with createdAt 0 and a life of 7 days,
   * it is still open one millisecond before 7 * DAY and expired at exactly 7 * DAY.
   */
  readonly expiresAt: number;
  /**
   * Leaves "pending" once and never returns to it. "expired" is written only when current() looks
   * at the request, so a raw record can still say "pending" after its time.
   */
  status: 'pending' | 'accepted' | 'declined' | 'withdrawn' | 'expired';
}

export interface Invite {
  readonly id: string;
  readonly owner: number;
  readonly token: string;
  readonly createdAt: number;
  readonly expiresAt: number;
  revokedAt?: number;
  claimedBy?: number;
}

interface RequestsOptions {
  readonly now: () => number;
  readonly random: Random;
  readonly makeId: () => string;
  readonly ties: Ties;
  readonly bell: Bell;
  /** Hears of each new request, and of each new friendship. */
  readonly asked: (request: FriendRequest) => void;
  readonly befriended: (one: number, other: number) => void;
}

export type Requests = ReturnType<typeof createRequests>;

export function createRequests({ now, random, makeId, ties, bell, asked, befriended }: RequestsOptions) {
  const requests: FriendRequest[] = [];
  const invites: Invite[] = [];

  const current = (request: FriendRequest) => {
    // No timer ends a request; it lapses when somebody looks. Whatever reads a status must
    // therefore go through current() first.
    if (request.status === 'pending' && request.expiresAt <= now()) request.status = 'expired';
    return request;
  };
  /** One that still waits is not asked again. */
  const ask = (requester: number, recipient: number): FriendRequest => {
    const waiting = requests.find((one) => one.requester === requester && one.recipient === recipient && current(one).status === 'pending');
    if (waiting !== undefined) return waiting;
    const request: FriendRequest = {
      id: makeId(),
      requester,
      recipient,
      createdAt: now(),
      expiresAt: now() + 7 * DAY,
      status: 'pending',
    };
    // Adding at the front is what keeps of() newest first, as nothing sorts the list later.
    requests.unshift(request);
    bell.ring(recipient, requester, 'friend.request.received', request.id);
    asked(request);
    return request;
  };

  return {
    ask,
    /** Newest first. */
    of: (person: number, direction: string) =>
      requests.map(current).filter(({ requester, recipient }) => person === (direction === 'outgoing' ? requester : recipient)),
    /** "not_found" for what is not theirs to answer, "state" for what has been answered. */
    answer(person: number, id: string, answer: 'accepted' | 'declined' | 'withdrawn'): 'done' | 'not_found' | 'state' {
      const request = requests.find((one) => one.id === id);
      // Withdrawing belongs to the requester, accepting and declining to the recipient. If 1 asked
      // 2, then 1 may withdraw but gets "not_found" for accepting.
      const isTheirs = request !== undefined && person === (answer === 'withdrawn' ? request.requester : request.recipient);
      if (!isTheirs) return 'not_found';
      if (current(request).status !== 'pending') return 'state';
      const { requester, recipient } = request;
      request.status = answer;
      bell.ring(answer === 'withdrawn' ? recipient : requester, person, `friend.request.${answer}`, id);
      // The tie is made before befriended() is called, so its listener already finds the two as
      // friends.
      if (answer === 'accepted') {
        ties.befriend(requester, recipient);
        befriended(requester, recipient);
      }
      return 'done';
    },

    invite(owner: number): Invite {
      // The 32 bytes become 43 base64url characters without padding. random() has to stay below 1,
      // so that each byte falls in 0 to 255.
      const bytes = Uint8Array.from({ length: 32 }, () => Math.floor(random() * 256));
      const invite = { id: makeId(), owner, token: Buffer.from(bytes).toString('base64url'), createdAt: now(), expiresAt: now() + DAY };
      invites.unshift(invite);
      return invite;
    },
    invitesOf: (person: number) => invites.filter(({ owner }) => owner === person),
    revoke(person: number, id: string) {
      // The first revocation time stays when an invite is revoked again, and an id that is unknown
      // or somebody else's changes nothing.
      for (const invite of invites) if (invite.id === id && invite.owner === person) invite.revokedAt ??= now();
    },
    /** Works once, and answers whoever it worked for the same again. */
    claim(person: number, token: string): 'pending' | 'accepted' | 'invalid' | 'unavailable' {
      const invite = invites.find((one) => one.token === token);
      if (invite === undefined || invite.owner === person || invite.revokedAt !== undefined) return 'invalid';
      const { owner, claimedBy, expiresAt } = invite;
      // Expiry counts only until the first claim. After that the claimer gets through even past
      // expiresAt, and everybody else is refused.
      if (claimedBy === undefined ? expiresAt <= now() : claimedBy !== person) return 'invalid';
      // Returns before claimedBy is set, so a block between the two does not use up the invite.
      if (ties.areApart(person, owner)) return 'unavailable';
      // The claimer becomes the requester and the invite's owner the recipient, which leaves the
      // accepting to the owner. A repeated claim skips this and so makes no second request.
      if (claimedBy === undefined && !ties.areFriends(person, owner)) ask(person, owner);
      invite.claimedBy = person;
      return ties.areFriends(person, owner) ? 'accepted' : 'pending';
    },
  };
}
