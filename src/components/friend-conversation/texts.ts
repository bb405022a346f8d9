/** The page of a conversation between people, or with a computer's assistant. */
export const talkTexts = {
  back: '返回',
  refresh: '刷新',
  more: '更多操作',
  me: '我',
  profileOf: (name: string) => `查看${name}的资料`,

  withAgent: 'AI 设备会话',
  sealed: '端到端加密',
  account: '账号消息',
  online: '在线',
  offline: '离线',

  noLetters: '开始对话吧',
  noCards: '和对方打个招呼吧',
  unreadable: '无法同步设备会话，请检查电脑连接后重试',
  failed: '加载失败，请重试',
  nobody: '用户不存在',

  toAgent: '发送指令给设备 Agent…',
  toPerson: '发送消息…',
  send: '发送',
  sending: '发送中',
  notSent: '发送失败',

  opened: '好友向你共享了设备',
  event: '系统消息',
  lettersAway: '电脑未连接，连接后显示更多消息',
  agent: 'Agent',
  tooOld: '内容已过期',
  whole: '展开全部',
  failedAction: '操作失败',
} as const;

export const requestTexts = {
  request: '申请设备',
  share: '共享设备',
  own: '你发起了设备使用申请',
  from: (name: string) => `${name} 申请使用你的设备`,
  /** In the asker's words, which must not look like the app's. */
  reason: (words: string) => `理由：${words}`,
  hint: '同意后可选择要共享给对方的自有设备，验证身份后立即生效。',
  approved: '已同意并共享',
  denied: '已拒绝',
  unsure: '等待电脑确认',
  waiting: '等待对方确认',
  agree: '同意',
  refuse: '拒绝',
  choose: '选择要共享的设备',
  local: '（本机）',
  elsewhere: '连接到这台电脑后才能共享',
  notReady: '通信身份尚未就绪',
  confirm: '确定',
  cancel: '取消',
  resultApproved: '已同意并完成设备共享',
  resultDenied: '已拒绝设备申请',
  devices: (names: readonly string[]) => `共享设备：${names.join('、')}`,

  needsComputer: '需要连接电脑',
  needsToRequest: '请先连接已配对电脑后再向好友申请设备权限',
  needsToShare: '请先连接已配对电脑后再共享设备',
  lacksService: { title: '所连接的电脑还不支持好友功能', message: '请更新电脑端 Orvo，或连接另一台电脑' },
  requested: { title: '已发送申请', message: '已向好友发送设备权限申请卡片，等待对方确认' },
  nothingToShare: { title: '无可共享设备', message: '请先确认电脑通信身份已就绪' },
  shared: (names: readonly string[]) => ({ title: '共享成功', message: `已授权设备：${names.join('、')}` }),
} as const;

export const shareTexts = {
  title: '安全验证并共享设备',
  close: '关闭',
  beside: '关闭安全验证',
  to: (name: string) => `已选设备 · 共享给 ${name}`,
  durations: { permanent: '永久', 'half-year': '半年', month: '1 个月' },
  durationLabel: '共享时长',
  section: '账号密码安全验证',
  phone: (masked: string) => (masked === '' ? '当前账号手机号' : `当前账号手机号 (${masked})`),
  phoneHint: '请输入 11 位手机号',
  password: '账号密码',
  passwordHint: '请输入当前账号密码',
  cancel: '取消',
  submit: '验证并确认共享',
  offline: '当前未连接已配对电脑，无法完成设备签名共享',
  notBegun: '发起验证失败，请重试',
  notFinished: '验证未完成，请重试',
} as const;

export const menuTexts = {
  profile: '查看资料',
  remove: '删除好友',
  removeQuestion: (name: string) => `确定删除「${name}」吗？`,
  removeAnswer: '删除',
  removed: '已删除',
  block: '拉黑',
  blockTitle: '拉黑用户',
  blockQuestion: (name: string) => `确定拉黑「${name}」吗？`,
  blocked: '已拉黑',
  done: '完成',
} as const;

export const cardTexts = {
  working: '处理中…',
  refuse: '拒绝',
  noLink: '无法打开',
  notOpened: '链接打开失败，请前往电脑端 Orvo 查看',
  joined: { title: '已接受邀请', message: '请前往电脑端 Orvo 加入房间' },
} as const;
