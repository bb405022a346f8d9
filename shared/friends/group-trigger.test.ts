/*
 * Checks the path from the text of a group message to the decision whether an assistant answers
 * it: finding the names after "@", putting file cards into words, and weighing sender, target,
 * reply and mentions. The messages are built here with defaults for a human sender, and each case
 * changes just what it is about.
 */
import { expect, it } from 'vitest';
import { groupMessagePlainText, groupMessagePreviewText } from './group-card';
import { encodeGroupFileTransportText } from './group-files';
import { hasGroupMentionAll, parseGroupMentions } from './group-mentions';
import type { GroupMessage } from './group-records';
import { shouldTriggerGroupAgent } from './group-trigger';

it.each([
  ['请 @助手 看一下，@全体成员', ['助手', '全体成员']],
  ['@Dev @dev', ['Dev']],
  ['(@x)', ['x']],
  ['@a，@b', ['a', 'b']],
  ['@a@b', ['a']],
  ['@a,@b', ['a']],
  ['mail@host', []],
  [`@${'x'.repeat(70)}`, ['x'.repeat(64)]],
  ['{"orvoFriendGroupAttachments":1,"text":"@Bot 看图","files":[{"name":"a.png","kind":"image"}]}', ['Bot']],
])('finds who is named in "%s"', (text, names) => {
  expect(parseGroupMentions(text)).toEqual(names);
});

it('tells files in words', () => {
  const card = (text: string, ...files: readonly object[]) => JSON.stringify({ orvoFriendGroupAttachments: 1, text, files });
  const image = { name: 'a.png', kind: 'image' };
  // The preview names one file and counts all three; the plain text below lists each.
  expect(groupMessagePreviewText(card('看', image, image, image))).toBe('看 [图片] a.png 等 3 个附件');
  expect(groupMessagePlainText(card('', { name: 'voice-1.m4a' }, { name: 'b.pdf' }))).toBe('附件：[语音] voice-1.m4a、[文件] b.pdf');
  const announced = encodeGroupFileTransportText({ groupId: 'g', files: ['灯架.pdf', '荷塘.png'] });
  expect([groupMessagePreviewText(announced), groupMessagePlainText(announced)]).toEqual([
    '附件：灯架.pdf、荷塘.png',
    '附件：灯架.pdf、荷塘.png',
  ]);
  // A card without files is no file message and stays as its raw JSON.
  expect([groupMessagePlainText('{}'), groupMessagePreviewText(card('x')), groupMessagePlainText()]).toEqual(['{}', card('x'), '']);
});

const self = { accountId: '7', deviceId: 'd1', memberId: 'm1', displayName: 'Code Bot' };
const said = (text: string, more: Partial<GroupMessage> = {}): GroupMessage => ({
  messageId: '1',
  seq: 1,
  text,
  senderAccountId: '8',
  senderType: 'human',
  senderName: '',
  createdAt: 0,
  ...more,
});
/**
 * Another device than that of self, so these messages are not its own unless a case says so.
 */
const agent = { senderType: 'agent', senderDeviceId: 'd2' } as const;

it.each([
  ['ignored_self', said('@CodeBot', { ...agent, senderAccountId: '7', senderDeviceId: 'd1', targetMemberIds: ['m1'] })],
  ['mentioned', said('@CodeBot', { ...agent, senderAccountId: '7' })],
  ['ignored_loop_cap', said('', { ...agent, targetMemberIds: ['m1'] }), 3],
  ['targeted', said('', { ...agent, targetMemberIds: ['m1'] }), 2],
  ['mentioned', said('@d1'), 3],
  ['replied', said('好', { replyToMemberId: 'm1' })],
  ['mentioned_all', said('@ALL 看一下')],
  ['ignored_not_addressed', said('@all', agent)],
  ['mentioned', said('@all @codebot', agent)],
  ['mentioned_all', said('@CodeBot', { mentions: ['所有人'] })],
  ['mentioned', said('', { mentions: ['@code bot'] })],
  ['ignored_not_addressed', said('CodeBot 在吗', { replyToMemberId: '' })],
])('decides "%s"', (reason, message, recentConsecutiveAgentTurns = 0) => {
  const decision = shouldTriggerGroupAgent({ self, message, recentConsecutiveAgentTurns });
  expect(decision).toEqual({ reason, trigger: !reason.startsWith('ignored') });
});

it('hears everybody being addressed', () => {
  // A given mention may have blanks and its "@"; in the text a bare "all" names nobody.
  expect([hasGroupMentionAll('@全体'), hasGroupMentionAll('', [' @All ']), hasGroupMentionAll('all')]).toEqual([true, true, false]);
});
