// Groups: several people, their devices and their assistants in one conversation.
import { fieldsOf, textOr } from '../../../../../lib/json';
import type { GroupMember } from '../../../../../shared/friends/group-records';
import type { AccountOperationId, AccountOperationParams } from '../model/account-operations';
import { groupDetailOf, groupInvitesOf, groupListOf, groupMessageOf, groupMessagesOf, judgeGroupReply } from '../model/group-replies';
import { items, LARGEST_TALK, type AskAccount } from './account-caller';

export type NewGroupMember = Pick<GroupMember, 'accountId' | 'memberType' | 'displayName'>;

export const groupCalls = (ask: AskAccount) => {
  const groupAccountFetch = <Id extends AccountOperationId>(
    baseUrl: string,
    token: string,
    id: Id,
    params: AccountOperationParams<Id>,
    body?: object,
  ) =>
    ask(baseUrl, id, params, body, {
      token,
      headers: { 'Content-Type': 'application/json' },
      judge: judgeGroupReply,
      largestReply: LARGEST_TALK,
    });
  const groupIdOf = async (reply: Promise<unknown>) => textOr(fieldsOf(await reply)['groupId'], '');

  return {
    getGroups: async (baseUrl: string, token: string) =>
      groupListOf(await items(groupAccountFetch(baseUrl, token, 'getGroups', { limit: 50 }))),
    getGroupInvites: async (baseUrl: string, token: string) =>
      groupInvitesOf(await items(groupAccountFetch(baseUrl, token, 'getGroupInvites', {}))),
    getGroup: async (baseUrl: string, token: string, id: string) =>
      groupDetailOf(await groupAccountFetch(baseUrl, token, 'getGroup', { id })),
    /** The newest, oldest of them first. */
    getGroupMessages: async (baseUrl: string, token: string, id: string) =>
      groupMessagesOf(await items(groupAccountFetch(baseUrl, token, 'getGroupMessages', { id, limit: 100 }))),

    /** Answers the new group's id, if the service has said it. */
    createGroup: (baseUrl: string, token: string, name: string, members: readonly NewGroupMember[]) =>
      groupIdOf(groupAccountFetch(baseUrl, token, 'createGroup', {}, { name, members })),
    /** Answers the id of the group that was joined, if the service has said it. */
    answerGroupInvite: (baseUrl: string, token: string, id: string, answer: 'accept' | 'decline') =>
      groupIdOf(groupAccountFetch(baseUrl, token, answer === 'accept' ? 'acceptGroupInvite' : 'declineGroupInvite', { id })),
    sendGroupMessage: async (baseUrl: string, token: string, id: string, text: string, targetMemberIds: readonly string[]) =>
      groupMessageOf(await groupAccountFetch(baseUrl, token, 'sendGroupMessage', { id }, { text, targetMemberIds, senderType: 'human' })),
    leaveGroup: (baseUrl: string, token: string, id: string) => groupAccountFetch(baseUrl, token, 'leaveGroup', { id }, {}),
  };
};
