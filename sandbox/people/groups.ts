// Groups of people, their devices and their assistants, as the account service keeps them.
import { present } from '../../lib/json';
import { parseGroupMentions } from '../../shared/friends/group-mentions';
import { GROUP_DIRECT_JOIN_THRESHOLD, type GroupMember, type GroupMessage, type GroupSettings } from '../../shared/friends/group-records';
import type { Ties } from './ties';

/**
 * Members are keyed by member id and not by account, because one account can be in a group as a
 * person, an assistant and a device. Messages are only appended, and their numbering relies on
 * that.
 */
export interface Group extends GroupSettings {
  readonly id: string;
  readonly name: string;
  readonly creator: number;
  readonly members: Map<string, GroupMember>;
  readonly messages: GroupMessage[];
  updatedAt: number;
}

/**
 * Keeps what is needed to make a member later, together with the group itself, so that an
 * acceptance needs no further lookup.
 */
export interface GroupInvite extends Pick<GroupMember, 'accountId' | 'deviceId' | 'memberType' | 'displayName'> {
  readonly id: string;
  readonly group: Group;
  readonly inviter: number;
  status: 'pending' | 'accepted' | 'declined';
}

/**
 * Whatever is left out gets a default in join.
 */
type NewMember = Pick<GroupMember, 'accountId' | 'memberType' | 'displayName'> & Partial<GroupMember>;
type Saying = Pick<GroupMessage, 'senderAccountId' | 'senderType' | 'senderName' | 'text'> & Partial<GroupMessage>;

interface GroupsOptions {
  readonly now: () => number;
  readonly makeId: () => string;
  readonly ties: Ties;
  /**
   * Called once the message is in the group, so a listener can count it.
   */
  readonly said: (group: Group, message: GroupMessage) => void;
  readonly invited: (invite: GroupInvite) => void;
}

export type Groups = ReturnType<typeof createGroups>;

export function createGroups({ now, makeId, ties, said, invited }: GroupsOptions) {
  const groups = new Map<string, Group>();
  const invites: GroupInvite[] = [];

  const join = (group: Group, member: NewMember): GroupMember => {
    // The defaults come first so that the member's own fields win, as the role "owner" does for a
    // creator.
    const joined = { memberId: makeId(), role: 'member', status: 'active', readThroughSeq: 0, readAt: 0, ...member };
    group.members.set(joined.memberId, joined);
    group.updatedAt = now();
    return joined;
  };
  const invite = (group: Group, inviter: number, { accountId, memberType, displayName, deviceId }: NewMember): void => {
    const facts = { id: makeId(), group, inviter, accountId, memberType, displayName, ...present({ deviceId }) };
    const asked: GroupInvite = { ...facts, status: 'pending' };
    // Stored before it is announced, so that whoever hears of it can answer at once.
    invites.push(asked);
    invited(asked);
  };
  // Looks for the human entry only. Somebody whose assistant is the sole entry does not count as
  // being in the group.
  const personIn = (group: Group, person: number) =>
    [...group.members.values()].find(({ accountId, memberType }) => memberType === 'human' && accountId === String(person));

  return {
    join,
    invite,
    personIn,
    all: () => [...groups.values()],
    get: (id: string) => groups.get(id),
    /** Newest first. */
    of: (person: number) =>
      [...groups.values()].filter((group) => personIn(group, person) !== undefined).sort((a, b) => b.updatedAt - a.updatedAt),
    create(creator: NewMember, name: string, others: readonly NewMember[]): Group {
      const owner = Number(creator.accountId);
      const group: Group = { id: makeId(), name, creator: owner, members: new Map(), messages: [], updatedAt: now() };
      groups.set(group.id, group);
      join(group, { ...creator, role: 'owner' });
      // People who are not the owner's friends are left out without an error, and they do not
      // count towards the threshold either.
      const known = others.filter(({ accountId }) => ties.areFriends(owner, Number(accountId)));
      for (const other of known) {
        // The 1 is the creator. It is all or none: in the group test two friends join at once,
        // while three friends are all invited, not just the one too many.
        if (known.length + 1 <= GROUP_DIRECT_JOIN_THRESHOLD) join(group, other);
        else invite(group, owner, other);
      }
      return group;
    },
    say(group: Group, { createdAt = now(), ...message }: Saying): GroupMessage {
      const { length } = group.messages;
      const mentions = parseGroupMentions(message.text);
      // Numbers run from 1 without gaps, so the fifth message has seq 5. Fields given by the
      // caller come last and replace the defaults, including the mentions found in the text.
      const kept = { messageId: makeId(), seq: length + 1, createdAt, mentions, targetMemberIds: [], replyToMemberId: '', ...message };
      group.messages.push(kept);
      // Follows the message's own date, so a group told with old messages sorts by when they were
      // said.
      group.updatedAt = createdAt;
      said(group, kept);
      return kept;
    },
    read(group: Group, person: number) {
      const member = personIn(group, person);
      // The member is replaced by a new object, and one fetched earlier keeps its old values. The
      // number of messages serves as the last seq, as both grow together.
      if (member !== undefined) group.members.set(member.memberId, { ...member, readThroughSeq: group.messages.length, readAt: now() });
    },
    leave(group: Group, person: number) {
      // Takes out the person and also the assistants and devices under the same account. Deleting
      // the current entry while going through a Map is allowed.
      for (const { memberId, accountId } of group.members.values()) if (accountId === String(person)) group.members.delete(memberId);
    },
    // Compares accounts only, so invitations for a person's assistants and devices are listed too.
    invitesTo: (person: number) => invites.filter(({ accountId, status }) => status === 'pending' && accountId === String(person)),
    invitesFrom: (group: Group) => invites.filter((one) => one.group === group),
    /** Undefined when there is nothing to answer any more. */
    answer(person: number, id: string, status: 'accepted' | 'declined'): Group | undefined {
      // An id alone is not enough: somebody else's invitation, or one already answered, counts as
      // not found.
      const found = invites.find((one) => one.id === id && one.status === 'pending' && one.accountId === String(person));
      if (found === undefined) return undefined;
      found.status = status;
      const { group, accountId, deviceId, memberType, displayName } = found;
      // A refusal adds no member but still returns the group, which keeps undefined for the case
      // where nothing was found.
      if (status === 'accepted') join(group, { accountId, memberType, displayName, ...present({ deviceId }) });
      return group;
    },
  };
}
