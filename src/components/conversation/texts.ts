/** What the page of a conversation says by itself. */
export const conversationTexts = {
  generating: (label: string) => `生成中：${label}`,
  queued: (text: string) => `排队中：${text}`,
  waits: '排队中',

  back: '返回',
  openDrawer: '打开历史会话抽屉',
  newSession: '新会话',
  model: '模型',
  thinkingLevel: '推理档',
  currentModel: (model: string) => `当前模型 ${model}，点击切换；推理强度在面板内拖动切换`,
  none: '未选择',
  queueCount: (count: number) => `消息队列，${count} 条排队`,
  todoCount: (count: number) => `待办事项，${count} 条`,
  subagentCount: (count: number) => `子代理，${count} 个`,
  changes: (additions: number, deletions: number) => `会话改动，+${additions} -${deletions}`,

  waiting: '正在等待回复',
  toNewest: '回到底部',

  attachment: '[附件]',
  message: '消息',
  selectText: '选择文字',
  selectHint: '长按文字拖动选择范围，可框选任意局部复制',
  copyAll: '复制全部',
  copied: '已复制',
  closeMenu: '关闭菜单',
  close: '关闭',
  understood: '知道了',
  busy: '会话忙碌中，空闲后自动发送',
  sendFailed: (reason: string) => `发送失败：${reason}`,
  tryAgain: '请重试',

  scopeChanged: '会话或工作区已变化，草稿已保留',
  modelUnclear: '发送模型无法确认，草稿已保留',
  selectionChanged: '发送选项已变化，请重试，草稿已保留',
  notSaved: '发送记录尚未保存，输入已保留，请重试',

  missing: '会话不存在',
  missingId: '缺少会话标识。',
  missingHere: '手机端本地缓存中没有找到这个会话。',
  unsent: '尚未发送的文字',
  loadingOlder: '加载更早消息…',
} as const;

export const usageTexts = {
  title: '用量明细',
  dismiss: '关闭用量明细',
  open: (percent: number) => `上下文占用 ${percent}%，点击查看明细`,
  input: '输入 tokens',
  output: '输出 tokens',
  cacheRead: '缓存读 tokens',
  cacheWrite: '缓存写 tokens',
  cost: '成本',
  context: '上下文',
  speed: '速度',
} as const;
