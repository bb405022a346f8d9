// Groups as a page reads them, and what the user does in them. The service cannot tell that a message or a new group is sent a second
// time. So after a try without an answer, the next one looks first whether it was done.
import { isRefusal } from '../../../lib/write-or-find';
import type { GroupMessage } from '../../../shared/friends/group-records';
import type { AccountCalls } from '../control-plane/account/account-calls';
import type { NewGroupMember } from '../control-plane/clients/account-calls/groups';
import type { GroupInviteEntry, GroupListEntry } from '../control-plane/clients/model/group-replies';
import { reconcileFaces, reconcileGroupMessages, type GroupFace } from './model/same-records';
import { createWriteOnce, type LastTry, rememberTry, type Writer } from './write-once';

type AskAccount = AccountCalls['ask'];
type WriteAccount = AccountCalls['write'];

export interface GroupLists {
  readonly groups: readonly GroupListEntry[];
  readonly invites: readonly GroupInviteEntry[];
}

export async function readGroupLists(ask: AskAccount): Promise<GroupLists> {
  const [groups, invites] = await ask((calls) => Promise.all([calls.getGroups(), calls.getGroupInvites()]));
  return { groups, invites };
}

/** Of a group what its page shows: that somebody has read on is no news there. */
export interface GroupTalk {
  readonly name: string;
  readonly members: readonly GroupFace[];
  readonly messages: readonly GroupMessage[];
}

/** Without news the answer is what is shown already. */
export async function readGroupTalk(ask: AskAccount, id: string, shown: GroupTalk | null): Promise<GroupTalk> {
  const [{ group, members: all }, read] = await ask((calls) => Promise.all([calls.getGroup(id), calls.getGroupMessages(id)]));
  const members = reconcileFaces(shown?.members ?? [], all);
  const messages = reconcileGroupMessages(shown?.messages ?? [], read);
  const isNews = shown?.name !== group.name || members !== shown.members || messages !== shown.messages;
  return isNews ? { name: group.name, members, messages } : shown;
}

/** The shown talk with a message that was just sent, unless it has it already. */
export const withMessage = (talk: GroupTalk, message: GroupMessage): GroupTalk =>
  talk.messages.some(({ messageId }) => messageId === message.messageId) ? talk : { ...talk, messages: [...talk.messages, message] };

export interface GroupWriter extends Pick<Writer, 'isHere'> {
  readonly ask: AskAccount;
  readonly write: WriteAccount;
  /** The user's account. */
  readonly me: string;
}

export function createGroupSender({ ask, write, me, isHere }: GroupWriter, groupId: string, lastTry: LastTry) {
  const once = createWriteOnce<GroupMessage>({ makeKey, lastTry, isHere });
  const read = async (text: string) =>
    (await ask((calls) => calls.getGroupMessages(groupId))).filter((message) => message.text === text && isOwnMessage(message, me));
  /** `isNew`: the page has read the group, and nothing of the user's there says the same. */
  return (text: string, targets: readonly string[], isNew: boolean) =>
    once(text, {
      way: 'group',
      known: async () => (isNew ? [] : await read(text)).map(({ messageId }) => messageId),
      write: (_attempt, find) => write((calls) => calls.sendGroupMessage(groupId, text, targets), find),
      find: async ({ before }) => (await read(text)).find(({ messageId }) => !before.includes(messageId)),
    });
}

/** The account service would not look at one. */
const makeKey = () => '';

export const isOwnMessage = ({ senderAccountId, senderType }: GroupMessage, me: string): boolean =>
  senderType === 'human' && senderAccountId === me;

/** Belongs to one open dialog. Answers the new group's id, if anybody knows it. */
export function createGroupMaker({ ask, write, me, isHere }: GroupWriter) {
  const once = createWriteOnce<string>({ makeKey, lastTry: rememberTry(), isHere });
  const read = async (name: string) => (await ask((calls) => calls.getGroups())).filter((group) => group.name === name);
  /** `isNew`: the page has read the groups, and none has this name. */
  return (name: string, members: readonly NewGroupMember[], isNew: boolean) =>
    once(name, {
      way: 'new group',
      known: async () => (isNew ? [] : await read(name)).map(({ groupId }) => groupId),
      write: (_attempt, find) => write((calls) => calls.createGroup(name, members), find),
      async find({ before }) {
        for (const { groupId } of await read(name)) {
          if (before.includes(groupId)) continue;
          const { group } = await ask((calls) => calls.getGroup(groupId));
          if (group.creatorId === me) return groupId;
        }
        return undefined;
      },
    });
}

/** Answers the id of the group that was joined, if anybody knows it. */
export const answerGroupInvite = (write: WriteAccount, ask: AskAccount, id: string, answer: 'accept' | 'decline'): Promise<string> =>
  write(
    (calls) => calls.answerGroupInvite(id, answer),
    async () => {
      const invites = await ask((calls) => calls.getGroupInvites());
      return invites.some(({ inviteId }) => inviteId === id) ? undefined : '';
    },
  );

export const leaveGroup = (write: WriteAccount, ask: AskAccount, id: string): Promise<unknown> =>
  write<unknown>(
    (calls) => calls.leaveGroup(id),
    () =>
      ask((calls) => calls.getGroup(id)).then(
        () => undefined,
        (error: unknown) => {
          if (isRefusal(error)) return id;
          throw error;
        },
      ),
  );
