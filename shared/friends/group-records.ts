// A group as the account service tells of it: people, devices and assistants in one conversation.

export type GroupMemberType = 'human' | 'device' | 'agent';

/** Up to this many people, the creator included, are in a new group at once; above that the others are asked first. */
export const GROUP_DIRECT_JOIN_THRESHOLD = 3;

/** What an assistant works with; of a group the usual, of a member its own. */
export interface GroupSettings {
  readonly workspace?: string;
  readonly modelProvider?: string;
  readonly modelId?: string;
  readonly thinkingLevel?: string;
}

export interface GroupView extends GroupSettings {
  readonly groupId: string;
  readonly name: string;
  readonly status: string;
  readonly creatorId: string;
  readonly updatedAt: number;
}

export interface GroupMember extends GroupSettings {
  readonly memberId: string;
  readonly accountId: string;
  /** Of devices and assistants. */
  readonly deviceId?: string;
  readonly memberType: GroupMemberType;
  readonly displayName: string;
  readonly role: string;
  readonly status: string;
  readonly readThroughSeq?: number;
  readonly readAt?: number;
}

export interface GroupMessage {
  readonly messageId: string;
  readonly seq: number;
  readonly text: string;
  readonly senderAccountId: string;
  readonly senderDeviceId?: string;
  readonly senderType: GroupMemberType;
  readonly senderName: string;
  readonly createdAt: number;
  readonly mentions?: readonly string[];
  readonly targetMemberIds?: readonly string[];
  readonly replyToMemberId?: string;
}

/** Somebody who was asked to join. */
export interface GroupInvite {
  readonly inviteId: string;
  readonly inviteStatus: string;
  readonly displayName: string;
}

export interface GroupDetail {
  readonly groupId: string;
  readonly group: GroupView;
  readonly members: readonly GroupMember[];
  readonly invites: readonly GroupInvite[];
}
