// The words of the friends feature, in Chinese and in English.
import { entryOf } from '../../../../lib/records';

const texts = {
  deviceShared: ['设备文字权限已保存', 'Device text permissions saved'],
  deviceAvailable: ['向你开放了设备文字通信', 'shared a device for text messages with you'],
  deviceAccessRevoked: ['设备文字权限已撤销', 'Device text permissions revoked'],
  externalSiteTitle: ['打开外部网站', 'Open external website'],
  externalSitePrompt: ['即将访问以下网站：', 'You are about to visit:'],
  openLink: ['打开链接', 'Open link'],
  blockedList: ['已拉黑的好友', 'Blocked accounts'],
  inviteHistory: ['我的邀请记录', 'My invitations'],
  unblockHint: ['解除拉黑不会恢复好友关系或设备权限。', 'Unblocking does not restore friendship or device permissions.'],
  revokeHint: ['撤销邀请不会删除已经建立的好友关系。', 'Revoking an invitation does not remove an accepted friendship.'],
  notifications: ['好友通知', 'Friend notifications'],
  readAll: ['全部通知已读', 'Mark all notifications read'],
  unread: ['未读', 'Unread'],
  all: ['全部', 'All'],
  notificationEmpty: ['暂无好友通知', 'No friend notifications'],
  details: ['详情', 'Details'],
  stale: ['暂时无法同步，显示上次结果', 'Unable to sync. Showing the last result.'],
  requestReceived: ['发来好友申请', 'sent a friend request'],
  requestSent: ['好友申请已发出', 'Friend request sent'],
  requestAccepted: ['好友申请已接受', 'Friend request accepted'],
  requestDeclined: ['好友申请已拒绝', 'Friend request declined'],
  requestWithdrawn: ['好友申请已撤回', 'Friend request withdrawn'],
  friendshipRemoved: ['好友关系已解除', 'Friendship removed'],
  remarkUpdated: ['好友备注已更新', 'Friend remark updated'],
  friendChange: ['好友信息发生变化', 'Friend information changed'],
  title: ['AI 好友', 'AI friends'],
  friends: ['好友', 'Friends'],
  messages: ['消息', 'Messages'],
  add: ['添加好友', 'Add friend'],
  search: ['搜索已有好友', 'Search your friends'],
  searchHint: [
    '搜索仅显示已有好友；添加可输入手机号或邀请链接。',
    'Search shows existing friends only. Add someone by phone number or invite link.',
  ],
  noFriends: ['还没有好友', 'No friends yet'],
  noResults: ['没有匹配的好友', 'No matching friends'],
  createInvite: ['创建邀请', 'Create invitation'],
  inviteHint: [
    '邀请 24 小时内有效，仅能认领一次。对方申请后，还需你接受。',
    'Valid for 24 hours and one claim. You must accept the resulting request.',
  ],
  token: ['手机号或邀请链接', 'Phone number or invite link'],
  claim: ['提交好友申请', 'Send friend request'],
  pendingSent: ['好友申请已提交，等待对方接受', 'Friend request sent. Waiting for acceptance.'],
  accepted: ['好友申请已接受', 'Friend request accepted'],
  requests: ['好友申请', 'Friend requests'],
  incoming: ['收到的', 'Incoming'],
  outgoing: ['发出的', 'Outgoing'],
  accept: ['接受', 'Accept'],
  decline: ['拒绝', 'Decline'],
  withdraw: ['撤回', 'Withdraw'],
  pending: ['等待接受', 'Pending'],
  declined: ['已拒绝', 'Declined'],
  withdrawn: ['已撤回', 'Withdrawn'],
  expired: ['已过期', 'Expired'],
  noRequests: ['暂无好友申请', 'No friend requests'],
  activeInvite: ['等待认领', 'Unclaimed'],
  claimed: ['已认领', 'Claimed'],
  revoked: ['已撤销', 'Revoked'],
  revoke: ['撤销邀请', 'Revoke invitation'],
  copy: ['复制邀请', 'Copy invitation'],
  copied: ['已复制', 'Copied'],
  permissionsHint: ['成为好友不会自动共享设备或授予执行权限。', 'Friendship does not share devices or grant execution permissions.'],
  send: ['发消息', 'Message'],
  remark: ['备注', 'Remark'],
  remove: ['删除好友', 'Remove friend'],
  block: ['拉黑好友', 'Block friend'],
  unblock: ['解除拉黑', 'Unblock friend'],
  removeConfirm: ['删除好友关系后，对方将失去好友协作访问资格。', 'Removing this friendship revokes friend collaboration access.'],
  blockConfirm: [
    '拉黑将解除好友关系，并拒绝后续好友申请与消息。',
    'Blocking removes the friendship and denies further requests and messages.',
  ],
  empty: ['暂无记录', 'No records'],
  refresh: ['刷新', 'Refresh'],
  more: ['加载更多', 'Load more'],
  error: ['操作未完成，请重试', 'The operation could not be completed. Try again.'],
  unavailable: ['好友资料不可用', 'Friend profile unavailable'],
  loading: ['正在加载…', 'Loading…'],
  close: ['关闭', 'Close'],
  cancel: ['取消', 'Cancel'],
  save: ['保存', 'Save'],
  myCard: ['我的好友邀请', 'My friend invitation'],
  scan: ['扫一扫', 'Scan invitation'],
  phone: ['手机号（精确匹配）', 'Phone (exact match)'],
  orvoId: ['Orvo ID', 'Orvo ID'],
} as const;
export type FriendText = keyof typeof texts;

/** Whether a phone with this language reads Chinese. */
export const readsChinese = (locale: string): boolean => locale.toLowerCase().startsWith('zh');

export const friendText = (locale: string, key: FriendText): string => texts[key][readsChinese(locale) ? 0 : 1];

/** For a state that the account service names; one that has no words here is only a change. */
export const friendStateText = (locale: string, state: string): string =>
  friendText(locale, Object.hasOwn(texts, state) ? (state as FriendText) : 'friendChange');

const kinds: Readonly<Record<string, FriendText>> = {
  'friend.request.received': 'requestReceived',
  'friend.request.sent': 'requestSent',
  'friend.request.accepted': 'requestAccepted',
  'friend.request.declined': 'requestDeclined',
  'friend.request.withdrawn': 'requestWithdrawn',
  'friend.removed': 'friendshipRemoved',
  'friend.remark.updated': 'remarkUpdated',
  'friend.device.shared': 'deviceShared',
  'friend.device.available': 'deviceAvailable',
  'friend.device.revoked': 'deviceAccessRevoked',
};

/** What a notification says of the person whose name stands beside it. */
export const friendNotificationText = (locale: string, kind: string): string => friendText(locale, entryOf(kinds, kind) ?? 'friendChange');
