// Groups over HTTP. Replies come in an envelope of their own, and a refusal may have status 200.
import { fieldsOf, isText, listOf, textOr } from '../../lib/json';
import type { GroupMember, GroupView } from '../../shared/friends/group-records';
import type { Group, GroupInvite } from '../people/groups';
import type { Society } from '../people/society';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { Person } from './people';

interface GroupRoutesOptions {
  readonly people: readonly Person[];
  readonly personOf: (call: Call) => Person;
  readonly society: Pick<Society, 'groups'>;
}

const G = '/api/v1/user/friends/groups';

/**
 * The return type never lets callers write it after ?? or in a bare if and go on with a value that
 * is known to exist. The code in the body is separate from the HTTP status.
 */
const refuse = (code: number, message: string, status: number): never => {
  throw new Refusal(json({ code, message }, status));
};
/**
 * Code 0 marks success, so clients have to look at it even when the status is 200.
 */
const answer = (data: unknown) => json({ code: 0, data });
/**
 * Blank settings for a group and its members. They are spread first, so fields that a member does
 * have win over them.
 */
const settings = { workspace: '', modelProvider: '', modelId: '', thinkingLevel: '' };

export function groupRoutes({ people, personOf, society: { groups } }: GroupRoutesOptions): Readonly<Record<string, Handler>> {
  const nameOf = (id: number) => people.find((person) => person.id === id)?.nickname ?? '';
  const human = ({ id, nickname }: Person) => ({ accountId: String(id), memberType: 'human' as const, displayName: nickname });
  // The common entrance to the routes about one group: it settles who is calling, that the group
  // exists and that the caller is in it. Calling it first keeps the later steps from touching a
  // group on behalf of an outsider.
  const asked = (call: Call): { readonly group: Group; readonly person: Person } => {
    const person = personOf(call);
    const group = groups.get(call.params['id'] ?? '') ?? refuse(40401, '群聊不存在', 404);
    // Someone who is no longer a member gets status 200 with code 40301, whereas a missing group
    // is a real 404.
    if (groups.personIn(group, person.id) === undefined) refuse(40301, '你已不在群里', 200);
    return { group, person };
  };
  const row = ({ id, name, members, messages }: Group) => {
    // Messages are kept oldest first, so the last one is the newest; a silent group reports null.
    const newest = messages.at(-1);
    return {
      groupId: id,
      name,
      memberCount: members.size,
      lastMessage:
        newest === undefined ? null : { senderName: newest.senderName, senderAccountId: newest.senderAccountId, text: newest.text },
    };
  };
  const detail = (group: Group) => {
    const { id, name, creator, updatedAt, members } = group;
    // The status is fixed: each group that can be looked up is reported as active.
    const view: GroupView = { ...settings, groupId: id, name, status: 'active', creatorId: String(creator), updatedAt };
    return {
      groupId: id,
      group: view,
      members: [...members.values()].map((member) => ({ ...settings, deviceId: '', ...member })),
      invites: groups.invitesFrom(group).map((invite) => ({
        inviteId: invite.id,
        inviteStatus: invite.status,
        displayName: invite.displayName,
      })),
    };
  };
  const inviteRow = ({ id, group, inviter, memberType }: GroupInvite) => ({
    inviteId: id,
    groupName: group.name,
    inviterName: nameOf(inviter),
    inviterId: String(inviter),
    memberType,
  });
  const respond =
    (status: 'accepted' | 'declined'): Handler =>
    (call) => {
      // The service gives the group back when the answer was taken, and nothing when the
      // invitation is unknown or was dealt with before.
      const group = groups.answer(personOf(call).id, call.params['invite'] ?? '', status) ?? refuse(40401, '邀请不存在或已处理', 404);
      // Only someone who accepted is told the group's id.
      return answer(status === 'accepted' ? { groupId: group.id } : {});
    };
  // Turns one entry of a request into a member without refusing anything: wrong types become empty
  // text. The type is always human, whatever the client sent.
  const wantedMember = (value: unknown): Pick<GroupMember, 'accountId' | 'memberType' | 'displayName'> => {
    const { accountId, displayName } = fieldsOf(value);
    // A name from the client comes first, then the nickname of the account, and for an unknown
    // account an empty name.
    return { accountId: textOr(accountId, ''), memberType: 'human', displayName: textOr(displayName, '') || nameOf(Number(accountId)) };
  };

  return {
    [`GET ${G}`]: (call) =>
      answer({
        items: groups
          .of(personOf(call).id)
          .slice(0, Number(call.text('limit') || 50))
          .map(row),
      }),
    [`POST ${G}`]: (call) => {
      const name = call.text('name').trim();
      // The name is trimmed before this check, so one made of blanks is refused as well.
      if (name === '') refuse(40001, '请输入群名称', 400);
      // The creator is taken from the signed-in person, and the members in the body are added to
      // that.
      return answer({ groupId: groups.create(human(personOf(call)), name, listOf(call.input['members']).map(wantedMember)).id });
    },
    [`GET ${G}/invites`]: (call) => answer({ items: groups.invitesTo(personOf(call).id).map(inviteRow) }),
    [`POST ${G}/invites/:invite/accept`]: respond('accepted'),
    [`POST ${G}/invites/:invite/decline`]: respond('declined'),
    [`GET ${G}/:id`]: (call) => answer(detail(asked(call).group)),
    [`GET ${G}/:id/messages`]: (call) => {
      const { group, person } = asked(call);
      // Fetching the messages also marks them as read for the caller, so this GET is not without
      // effect.
      groups.read(group, person.id);
      // A negative start counts from the end: a limit of 100 gives the latest 100, still oldest
      // first, and a shorter list comes whole.
      const data = { items: group.messages.slice(-Number(call.text('limit') || 100)) };
      // The oldest group still lives on a service without the envelope.
      return group === groups.all()[0] ? json(data) : answer(data);
    },
    [`POST ${G}/:id/messages`]: (call) => {
      const { group, person } = asked(call);
      const text = call.text('text').trim();
      if (text === '') refuse(40001, '消息不能为空', 400);
      const { accountId, displayName } = human(person);
      // Entries that are no text are dropped, and the message is sent all the same.
      const targetMemberIds = listOf(call.input['targetMemberIds']).filter(isText);
      // The sender comes from the signed-in person and not from the body, so a client cannot
      // choose another name.
      return answer(groups.say(group, { text, senderAccountId: accountId, senderName: displayName, senderType: 'human', targetMemberIds }));
    },
    [`POST ${G}/:id/leave`]: (call) => {
      const { group, person } = asked(call);
      groups.leave(group, person.id);
      return answer({});
    },
  };
}
