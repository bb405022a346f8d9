// What people read when something between them fails: every code of friends, cards, letters and sharing, in one table.
import { fieldsOf, isText } from '../../../../lib/json';
import { OrvoRequestError } from '../../control-plane/clients/model/request-errors';
import { failureText } from '../../control-plane/core/failure-text';
import { readsChinese } from './friend-texts';

const meanings = {
  user_not_found: ['用户不存在', 'This user does not exist'],
  friend_invite_invalid: ['好友邀请无效或不可用', 'This invitation is invalid or no longer available'],
  friend_request_not_found: ['好友申请不存在', 'This friend request does not exist'],
  friend_request_state: ['好友申请状态已变化，请刷新', 'This friend request has changed. Refresh and look again.'],
  friend_unavailable: ['好友关系不可用', 'You are not friends with this person'],
  cannot_card_self: ['不能给自己发卡片', 'You cannot send cards to yourself'],
  card_type_invalid: ['不支持的卡片类型', 'This kind of card is not supported'],
  card_payload_invalid: ['卡片内容格式不正确', 'The content of this card is not valid'],
  card_too_many_recipients: ['单张卡片最多发给 50 人', 'A card can be sent to 50 people at most'],
  card_not_friend: ['只能向已添加的好友发送', 'You can only send this to friends'],
  cards_from_friends_only: ['对方仅接收好友的卡片', 'This person only accepts cards from friends'],
  card_not_found: ['卡片不存在', 'This card does not exist'],
  card_expired: ['卡片已过期', 'This card has expired'],
  card_invalid_state: ['卡片状态已变化，请刷新后重试', 'This card has changed. Refresh and try again.'],
  card_forbidden: ['无权操作该卡片', 'You may not use this card'],
  invite_link_not_found: ['邀请链接不存在', 'This invitation link does not exist'],
  invite_link_expired: ['邀请链接已过期', 'This invitation link has expired'],
  invite_link_self: ['不能添加自己为好友', 'You cannot add yourself as a friend'],

  auth_failed: ['手机号或密码不正确，请核对当前登录账号', 'Wrong phone number or password for the signed-in account'],
  account_locked: ['密码尝试次数过多，请稍后再试', 'Too many wrong passwords. Try again later.'],
  enterprise_account_restricted: ['企业账号不支持该验证方式', 'Company accounts cannot be verified this way'],
  share_expired: ['验证已过期，请重新发起', 'The verification has expired. Start again.'],

  pc_bridge_offline: ['电脑未连接，请连接后重试', 'Your computer is not connected. Connect it and try again.'],
  /** Only roads in the clear lead there. */
  computer_transport_untrusted: ['电脑未连接，请连接后重试', 'Your computer is not connected. Connect it and try again.'],
  direct_only_unavailable: [
    '端到端加密的连接刚刚中断，消息没有发出，请重试',
    'The end-to-end encrypted line was just lost. Nothing was sent: try again.',
  ],
  try_not_kept: ['发送记录尚未保存，输入已保留，请重试', 'Your phone could not keep a record of this, so nothing was sent. Try again.'],
  not_logged_in: ['请先登录', 'Sign in first'],
  invalid_request: ['内容格式不正确，请检查后重试', 'This is not valid. Check it and try again.'],
  request_timeout: ['请求超时，请检查网络后重试。', 'No answer in time. Check your network and try again.'],
  outcome_unknown: ['没有收到答复，可能已完成，请先查看', 'No answer came, but it may have been done: look first'],
  account_transport_unavailable: [
    '无法连接账号服务，请检查网络后重试。',
    'The account service cannot be reached. Check your network and try again.',
  ],
  /** The network has failed on the way to the computer. */
  unreachable: ['网络连接失败，请检查网络后重试。', 'The network has failed. Check it and try again.'],
  missing: ['内容不存在或不可见', 'This does not exist, or you cannot see it'],
  unknown: ['操作失败，请稍后重试', 'This did not work. Try again later.'],
} as const;

type FriendErrorCode = keyof typeof meanings;

const isKnown = (code: unknown): code is FriendErrorCode => isText(code) && Object.hasOwn(meanings, code);

const friendErrorText = (locale: string, code: FriendErrorCode): string => meanings[code][readsChinese(locale) ? 0 : 1];

/** Codes come first: what a service has written beside one was written for programs. */
export function friendFailureText(locale: string, error: unknown, fallback = friendErrorText(locale, 'unknown')): string {
  const { code, message, status } = fieldsOf(error);
  for (const name of [code, message]) if (isKnown(name)) return friendErrorText(locale, name);
  if (error instanceof TypeError) return friendErrorText(locale, 'unreachable');
  if (code === undefined && status === 404) return friendErrorText(locale, 'missing');
  return error instanceof OrvoRequestError ? fallback : failureText(error, fallback);
}
