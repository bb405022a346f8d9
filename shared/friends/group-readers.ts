/*
 * Splits the active members other than the sender into those who have read up to a message and
 * those who have not. Both lists come from one filtered list, so together they make up the total.
 */
import type { GroupMember, GroupMessage } from './group-records';

interface GroupMessageReaders {
  readonly readBy: readonly GroupMember[];
  readonly unreadBy: readonly GroupMember[];
  readonly total: number;
  readonly readCount: number;
}

type Sent = Pick<GroupMessage, 'senderAccountId' | 'senderDeviceId' | 'senderType' | 'seq'>;

/** Who has read a message. Whoever wrote it does not count, their other devices do. */
export function computeGroupMessageReaders(message: Sent, members: readonly GroupMember[]): GroupMessageReaders {
  const { senderAccountId, senderDeviceId = '', senderType, seq } = message;
  const others = members.filter(({ accountId, deviceId = '', memberType, status }) => {
    // A missing device counts as '' on both sides, so a sender without one still matches.
    const isSender = accountId === senderAccountId && deviceId === senderDeviceId && memberType === senderType;
    return status === 'active' && !isSender;
  });
  // Without a read position a member has read through 0.
  const hasRead = ({ readThroughSeq = 0 }: GroupMember) => readThroughSeq >= seq;
  const readBy = others.filter(hasRead);
  return { readBy, unreadBy: others.filter((member) => !hasRead(member)), total: others.length, readCount: readBy.length };
}
