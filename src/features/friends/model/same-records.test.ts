import { expect, it } from 'vitest';
import type { GroupDetail, GroupMessage } from '../../../../shared/friends/group-records';
import { reconcileGroupDetail, reconcileGroupMessages } from './same-records';

const messages: readonly GroupMessage[] = [1, 2, 3, 4].map((seq) => ({
  messageId: `m${seq}`,
  seq,
  text: '好',
  senderAccountId: '7',
  senderType: 'human',
  senderName: '晓禾',
  createdAt: seq,
}));
const detail: GroupDetail = {
  groupId: 'g1',
  group: { groupId: 'g1', name: '灯笼', status: 'active', creatorId: '7', updatedAt: 1 },
  members: ['a', 'b'].map((memberId) => ({
    memberId,
    accountId: '7',
    memberType: 'human',
    displayName: memberId,
    role: '',
    status: 'active',
  })),
  invites: [{ inviteId: 'i1', inviteStatus: 'pending', displayName: 'Mara' }],
};

it('keeps every message that has not changed, and the whole list without news', () => {
  const again = messages.map((message) => ({ ...message, mentions: [] }));
  expect(reconcileGroupMessages(messages, again)).toBe(messages);
  const changed = reconcileGroupMessages(
    messages,
    again.slice(1).map((message) => (message.seq === 3 ? { ...message, text: '改' } : message)),
  );
  expect(changed.map((message) => messages.indexOf(message))).toEqual([1, -1, 3]);
});

it('keeps of a group what has not changed', () => {
  const copy = structuredClone(detail);
  expect(reconcileGroupDetail(detail, copy)).toBe(detail);
  expect(reconcileGroupDetail(undefined, copy)).toBe(copy);
  const [first, second] = copy.members;
  if (first === undefined || second === undefined) throw new Error('two members');
  const read = reconcileGroupDetail(detail, { ...copy, members: [first, { ...second, readThroughSeq: 4 }] });
  expect([read.group === detail.group, read.invites === detail.invites, read.members[0] === detail.members[0]]).toEqual([true, true, true]);
  expect(read.members[1]).toMatchObject({ readThroughSeq: 4 });
  const other = { ...copy, groupId: 'g2' };
  expect(reconcileGroupDetail(detail, other)).toBe(other);
});
