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

export const conversationTexts = { me: '我', unread: (count: string) => `${count} 条未读` } as const;

/** The same in both palettes. */
export const dotColors = { on: '#22c55e', away: '#eab308' } as const;

/** Nobody is told that there are none before somebody has looked. */
const counted = (count: number | undefined) => (count === undefined ? '' : ` (${count})`);

export const deviceTexts = {
  away: '当前未连接已配对电脑，展示账号已登记设备。连接电脑后可直接与好友设备对话并完成设备授权。',
  lacksService: '所连接的电脑还不支持好友功能，展示账号已登记设备。请更新电脑端 Orvo，或连接另一台电脑。',
  own: (count: number | undefined) => `我的设备${counted(count)}`,
  shared: (count: number | undefined) => `好友共享给我的设备${counted(count)}`,
  local: ' · 本机',
  sharedWith: (count: number) => `已共享给 ${count} 位好友`,
  shareable: '仅自己可用 · 支持共享',
  registered: '账号已登记设备',
  noneShared: '暂无好友向你共享设备，可在好友聊天页点击「申请设备」',
  sharedAway: '连接配对电脑后可查看好友共享设备',
  agent: 'AI Agent 会话可用',
  chat: '设备聊天可用',
  failed: '加载设备失败',
} as const;

export const scanTexts = {
  title: '扫一扫',
  close: '关闭扫一扫',
  denied: '无相机权限\n请在系统设置中允许 Orvo 使用相机',
  asking: '正在请求相机权限…',
  hint: '对准对方的名片二维码，即可加好友',
  unknown: '不是 Orvo 好友二维码，请扫描对方的名片码或邀请链接',
  notFound: '未找到用户',
  notFoundDetails: (orvoId: string) => `没有找到 Orvo ID 为「${orvoId}」的用户`,
  searchFailed: '查询失败',
} as const;

export const inviteTexts = {
  working: '正在添加好友…',
  failed: '邀请链接处理失败',
  notAdded: '添加失败',
  noInvite: '请粘贴好友发来的邀请链接。目前还不能用手机号添加好友。',
  understood: '知道了',
  kept: '\n邀请已保留，下次打开 Orvo 时可以再提交。',
  invalid: { title: '邀请链接无效', message: '链接缺少邀请票，请让对方重新分享' },
  signIn: { title: '请先登录', message: '登录后将提交好友申请，仍需对方接受' },
  notKept: { title: '请先登录', message: '登录后请重新打开邀请链接' },
  question: {
    title: '向对方提交好友申请？',
    message: '这是一个好友邀请。发出邀请的人会看到你的名字；对方接受后，你们就是好友，可以互相发消息。请只接受你认识的人的邀请。',
  },
  no: '不添加',
} as const;
