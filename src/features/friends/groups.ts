// Groups as a page reads them, and what the user does in them. The service knows no key by which it could tell that a message or a
// new group comes again: so after a try without an answer somebody looks first whether it was done.
import { lastingRead } from '../../../lib/lasting-read';
import { createSingleFlight } from '../../../lib/single-flight';
import { type Find, isRefusal } from '../../../lib/write-or-find';
import type { GroupMessage } from '../../../shared/friends/group-records';
import type { AccountCalls } from '../control-plane/account/account-calls';
import type { NewGroupMember } from '../control-plane/clients/account-calls/groups';
import type { GroupInviteEntry, GroupListEntry } from '../control-plane/clients/model/group-replies';
import { reconcileFaces, reconcileGroupMessages, type GroupFace } from './model/same-records';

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

interface WriteOnce<Done> {
  readonly write: (find: Find<Done>) => Promise<Done>;
  /** The ids of what there is before the first try. */
  readonly known: () => Promise<readonly string[]>;
  readonly find: (before: ReadonlySet<string>) => Promise<Done | undefined>;
}

/**
 * Remembers the last try, and what there was before it, until it is known how that ended. Whoever presses again meanwhile, as after a
 * look at another page, waits for the same one.
 */
function createWriteOnce<Done>() {
  const flights = createSingleFlight<string>();
  let open: { readonly key: string; readonly before: ReadonlySet<string> } | null = null;
  const begin = async (key: string, { known, write, find }: WriteOnce<Done>): Promise<Done> => {
    const isAgain = open?.key === key;
    const attempt = isAgain && open !== null ? open : { key, before: new Set(await known()) };
    open = attempt;
    const look = () => find(attempt.before);
    const done = (isAgain ? await lastingRead(look, () => false) : undefined) ?? (await write(look));
    if (open === attempt) open = null;
    return done;
  };
  return (key: string, work: WriteOnce<Done>) => flights.join(key, () => begin(key, work));
}

interface Owner {
  readonly ask: AskAccount;
  readonly write: WriteAccount;
  /** The user's account. */
  readonly me: string;
}

/** Belongs to one open group. */
export function createGroupSender({ ask, write, me }: Owner, groupId: string) {
  const once = createWriteOnce<GroupMessage>();
  const read = () => ask((calls) => calls.getGroupMessages(groupId));
  return (text: string, targets: readonly string[], shown: readonly GroupMessage[] | undefined) =>
    once(text, {
      known: async () => (shown ?? (await lastingRead(read, () => false))).map(({ messageId }) => messageId),
      write: (find) => write((calls) => calls.sendGroupMessage(groupId, text, targets), find),
      find: async (before) =>
        (await read()).find((message) => message.text === text && isOwnMessage(message, me) && !before.has(message.messageId)),
    });
}

export const isOwnMessage = ({ senderAccountId, senderType }: GroupMessage, me: string): boolean =>
  senderType === 'human' && senderAccountId === me;

/** Belongs to one open dialog. Answers the new group's id, if anybody knows it. */
export function createGroupMaker({ ask, write, me }: Owner) {
  const once = createWriteOnce<string>();
  const read = () => ask((calls) => calls.getGroups());
  return (name: string, members: readonly NewGroupMember[], shown: readonly GroupListEntry[] | undefined) =>
    once(name, {
      known: async () => (shown ?? (await lastingRead(read, () => false))).map(({ groupId }) => groupId),
      write: (find) => write((calls) => calls.createGroup(name, members), find),
      async find(before) {
        for (const group of await read()) {
          if (group.name !== name || before.has(group.groupId)) continue;
          const { group: found } = await ask((calls) => calls.getGroup(group.groupId));
          if (found.creatorId === me) return group.groupId;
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
