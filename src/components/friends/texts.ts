/** What only stands in Chinese; the rest is in `features/friends/model/friend-texts`. */
export const hubTexts = {
  groups: '群聊',
  devices: '设备',
  bridged: '已桥接',
  account: '账号',
  back: '返回',
  signedOut: '登录后即可查看好友消息与设备',
  signIn: '去登录',
} as const;
