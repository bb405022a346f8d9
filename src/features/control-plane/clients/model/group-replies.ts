// What the account service answers about groups. It has its own way to say no: a code beside the data, also under status 200.
import { codedError, tellUser } from '../../../../../lib/coded-error';
import { fieldsOf, isName, isNumber, isText, listOf, numberOr, parseJson, present, textOr, trimmedOf } from '../../../../../lib/json';
import { REFUSED } from '../../../../../lib/write-or-find';
import type {
  GroupDetail,
  GroupInvite,
  GroupMember,
  GroupMemberType,
  GroupMessage,
  GroupSettings,
} from '../../../../../shared/friends/group-records';
import type { ReadReply } from '../cloud-transport';
import { refusePage } from './refuse-page';

export interface GroupListEntry {
  readonly groupId: string;
  readonly name: string;
  readonly memberCount: number;
  readonly lastMessage?: Pick<GroupMessage, 'senderName' | 'senderAccountId' | 'text'>;
}

/** Somebody wants the user in a group, or one of the user's devices or assistants. */
export interface GroupInviteEntry {
  readonly inviteId: string;
  readonly groupName: string;
  readonly inviterName: string;
  readonly inviterId: string;
  readonly memberType: GroupMemberType;
}

/** The data of a reply. What is no JSON has none, and a page is no reply. */
export function judgeGroupReply({ status, text }: Pick<ReadReply, 'status' | 'text'>): unknown {
  const reply = fieldsOf(parseJson(text));
  const { code, message, data } = reply;
  const isRefused = isNumber(code) && code !== 0;
  if (status >= 200 && status <= 299 && !isRefused) {
    refusePage(text);
    return data ?? reply;
  }
  throw tellUser(trimmedOf(message) || `HTTP ${status}`, isRefused ? { code: REFUSED } : {});
}

const text = (value: unknown) => textOr(value, '');
const textsOf = (value: unknown) => (Array.isArray(value) ? value.filter(isText) : undefined);
const memberTypeOf = (value: unknown): GroupMemberType => (value === 'agent' || value === 'device' ? value : 'human');

function settingsOf(value: unknown): GroupSettings {
  const { workspace, modelProvider, modelId, thinkingLevel } = fieldsOf(value);
  return {
    workspace: text(workspace),
    modelProvider: text(modelProvider),
    modelId: text(modelId),
    thinkingLevel: text(thinkingLevel),
  };
}

/** The entries of a list that can be told apart. */
const itemsOf =
  <Item>(read: (value: unknown) => Item, idOf: (item: Item) => string) =>
  (reply: unknown): readonly Item[] =>
    listOf(reply)
      .map(read)
      .filter((item) => idOf(item) !== '');

function readMessage(value: unknown): GroupMessage {
  const message = fieldsOf(value);
  return {
    messageId: text(message['messageId']),
    seq: numberOr(message['seq'], 0),
    text: text(message['text']),
    senderAccountId: text(message['senderAccountId']),
    senderType: memberTypeOf(message['senderType']),
    senderName: text(message['senderName']),
    createdAt: numberOr(message['createdAt'], 0),
    ...present({
      senderDeviceId: textOr(message['senderDeviceId'], undefined),
      mentions: textsOf(message['mentions']),
      targetMemberIds: textsOf(message['targetMemberIds']),
      replyToMemberId: textOr(message['replyToMemberId'], undefined),
    }),
  };
}

function memberOf(value: unknown): GroupMember {
  const member = fieldsOf(value);
  return {
    ...settingsOf(member),
    memberId: text(member['memberId']),
    accountId: text(member['accountId']),
    deviceId: text(member['deviceId']),
    memberType: memberTypeOf(member['memberType']),
    displayName: text(member['displayName']),
    role: text(member['role']),
    status: text(member['status']),
    readThroughSeq: numberOr(member['readThroughSeq'], 0),
    readAt: numberOr(member['readAt'], 0),
  };
}

function inviteOf(value: unknown): GroupInvite {
  const { inviteId, inviteStatus, displayName } = fieldsOf(value);
  return { inviteId: text(inviteId), inviteStatus: text(inviteStatus), displayName: text(displayName) };
}

function listEntryOf(value: unknown): GroupListEntry {
  const { groupId, name, memberCount, lastMessage } = fieldsOf(value);
  const last = readMessage(lastMessage);
  return {
    groupId: text(groupId),
    name: text(name),
    memberCount: numberOr(memberCount, 0),
    ...(last.text !== '' && { lastMessage: { senderName: last.senderName, senderAccountId: last.senderAccountId, text: last.text } }),
  };
}

function inviteEntryOf(value: unknown): GroupInviteEntry {
  const { inviteId, groupName, inviterName, inviterId, memberType } = fieldsOf(value);
  return {
    inviteId: text(inviteId),
    groupName: text(groupName),
    inviterName: text(inviterName),
    inviterId: text(inviterId),
    memberType: memberTypeOf(memberType),
  };
}

export const groupMessagesOf = itemsOf(readMessage, ({ messageId }) => messageId);
export const groupListOf = itemsOf(listEntryOf, ({ groupId }) => groupId);
export const groupInvitesOf = itemsOf(inviteEntryOf, ({ inviteId }) => inviteId);
const membersOf = itemsOf(memberOf, ({ memberId }) => memberId);
const invitedOf = itemsOf(inviteOf, ({ inviteId }) => inviteId);

export function groupMessageOf(reply: unknown): GroupMessage {
  const message = readMessage(reply);
  if (message.messageId === '') throw codedError('invalid_response');
  return message;
}

export function groupDetailOf(reply: unknown): GroupDetail {
  const { groupId, group, members, invites } = fieldsOf(reply);
  // Nothing is a list that has become empty, but a group is never nothing.
  if (!isName(groupId)) throw codedError('invalid_response');
  const { name, status, creatorId, updatedAt } = fieldsOf(group);
  return {
    groupId,
    group: {
      ...settingsOf(group),
      groupId,
      name: text(name),
      status: text(status),
      creatorId: text(creatorId),
      updatedAt: numberOr(updatedAt, 0),
    },
    members: membersOf(members),
    invites: invitedOf(invites),
  };
}
