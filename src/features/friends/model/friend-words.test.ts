import { describe, expect, it } from 'vitest';
import { codedError, tellUser } from '../../../../lib/coded-error';
import { OrvoRequestError } from '../../control-plane/clients/model/request-errors';
import { friendFailureText } from './friend-errors';
import { friendNotificationText, friendStateText, friendText } from './friend-texts';
import { personName } from './person-name';
import { formatConversationTime, formatDateAndTime } from './times';

it('speaks the language of the phone', () => {
  expect(['zh', 'ZH-cn', 'zh-Hant-TW', 'en-US', 'ja-JP', ''].map((locale) => friendText(locale, 'accept')).join()).toBe(
    '接受,接受,接受,Accept,Accept,Accept',
  );
  expect(friendNotificationText('zh', 'friend.device.available')).toBe('向你开放了设备文字通信');
  expect([friendNotificationText('zh', 'toString'), friendStateText('zh', 'constructor')]).toEqual([
    '好友信息发生变化',
    '好友信息发生变化',
  ]);
});

it.each<[unknown, string]>([
  [new OrvoRequestError(410, '{"error":"card_expired"}', { code: 'card_expired' }), '卡片已过期'],
  [codedError('pc_bridge_offline'), '电脑未连接，请连接后重试'],
  [new TypeError('Failed to fetch'), '网络连接失败，请检查网络后重试。'],
  [new OrvoRequestError(404, ''), '内容不存在或不可见'],
  [new OrvoRequestError(404, '', { code: 'news' }), '操作失败，请稍后重试'],
  [new OrvoRequestError(502, '<html><h1>Bad gateway</h1>'), '操作失败，请稍后重试'],
  [tellUser('磁盘已满'), '磁盘已满'],
  [{ code: 'toString' }, '操作失败，请稍后重试'],
  [null, '操作失败，请稍后重试'],
])('says of %s what people can do', (error, text) => {
  expect(friendFailureText('zh-CN', error)).toBe(text);
});

it('keeps a name short and on one line, whoever has chosen it', () => {
  expect(personName(' ', `老周${'\n'.repeat(60)}木工\u202e`)).toBe('老周 木工\\u202e');
  expect(personName(`Zhou${'\u0323'.repeat(70)}!`)).toBe(`Zhou${'\u0323'.repeat(4)}!`);
  expect(personName('长'.repeat(5000))).toHaveLength(80);
});

describe('a time', () => {
  const now = new Date(2027, 0, 1, 9, 5).getTime();
  it.each([
    [new Date(2027, 0, 1, 0, 0).getTime(), '00:00'],
    [new Date(2026, 11, 31, 23, 59).getTime(), '昨天'],
    [new Date(2027, 2, 5).getTime(), '3-5'],
    [new Date(2026, 2, 5).getTime(), '2026-3-5'],
    [0, ''],
    [NaN, ''],
    [1e300, ''],
    ['2027', ''],
  ])('%s is shown as "%s"', (at, text) => {
    expect(formatConversationTime(at, now)).toBe(text);
  });
  it('is written out in the language of the phone, or not at all', () => {
    expect([formatDateAndTime(now, 'zh-CN'), formatDateAndTime(1e300, 'zh-CN')]).toEqual(['2027/1/1 09:05', '']);
  });
});
