// A group that is read again and again: what has not changed stays the same object, so that only news is drawn.
import type {
  GroupDetail,
  GroupInvite,
  GroupMember,
  GroupMessage,
  GroupSettings,
  GroupView,
} from '../../../../shared/friends/group-records';

const sameTexts = (one: readonly string[] = [], other: readonly string[] = []) =>
  one.length === other.length && one.every((text, at) => text === other[at]);

const sameSettings = (one: GroupSettings, other: GroupSettings) =>
  (['workspace', 'modelProvider', 'modelId', 'thinkingLevel'] as const).every((name) => (one[name] ?? '') === (other[name] ?? ''));

const isSameMessage = (one: GroupMessage, other: GroupMessage) =>
  one.messageId === other.messageId &&
  one.seq === other.seq &&
  one.text === other.text &&
  one.senderName === other.senderName &&
  one.senderType === other.senderType &&
  one.createdAt === other.createdAt &&
  sameTexts(one.mentions, other.mentions) &&
  sameTexts(one.targetMemberIds, other.targetMemberIds);

const isSameMember = (one: GroupMember, other: GroupMember) =>
  (['memberId', 'displayName', 'role', 'status', 'memberType', 'deviceId'] as const).every((name) => one[name] === other[name]) &&
  (one.readThroughSeq ?? 0) === (other.readThroughSeq ?? 0) &&
  (one.readAt ?? 0) === (other.readAt ?? 0) &&
  sameSettings(one, other);

const isSameGroup = (one: GroupView, other: GroupView) =>
  (['groupId', 'name', 'status', 'creatorId', 'updatedAt'] as const).every((name) => one[name] === other[name]) && sameSettings(one, other);

const isSameInvite = (one: GroupInvite, other: GroupInvite) =>
  one.inviteId === other.inviteId && one.inviteStatus === other.inviteStatus && one.displayName === other.displayName;

const reconciling =
  <Entry>(idOf: (entry: Entry) => string, isSame: (one: Entry, other: Entry) => boolean) =>
  (before: readonly Entry[], next: readonly Entry[]): readonly Entry[] => {
    const isAsBefore = (entry: Entry, at: number) => before[at] !== undefined && isSame(before[at], entry);
    if (before.length === next.length && next.every(isAsBefore)) return before;
    const known = new Map(before.map((entry) => [idOf(entry), entry]));
    return next.map((entry) => {
      const old = known.get(idOf(entry));
      return old !== undefined && isSame(old, entry) ? old : entry;
    });
  };

export const reconcileGroupMessages = reconciling<GroupMessage>(({ messageId }) => messageId, isSameMessage);
const reconcileMembers = reconciling<GroupMember>(({ memberId }) => memberId, isSameMember);
const reconcileInvites = reconciling<GroupInvite>(({ inviteId }) => inviteId, isSameInvite);

/** What others see of a member in the conversation. */
export type GroupFace = Pick<GroupMember, 'memberId' | 'displayName' | 'memberType'>;

export const reconcileFaces = reconciling<GroupFace>(
  ({ memberId }) => memberId,
  (one, other) => one.memberId === other.memberId && one.displayName === other.displayName && one.memberType === other.memberType,
);

export function reconcileGroupDetail(before: GroupDetail | undefined, next: GroupDetail): GroupDetail {
  if (before?.groupId !== next.groupId) return next;
  const group = isSameGroup(before.group, next.group) ? before.group : next.group;
  const members = reconcileMembers(before.members, next.members);
  const invites = reconcileInvites(before.invites, next.invites);
  const isUnchanged = group === before.group && members === before.members && invites === before.invites;
  return isUnchanged ? before : { groupId: next.groupId, group, members, invites };
}
