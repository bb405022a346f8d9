export const extrasTexts = {
  titles: { queue: '消息队列', todo: '待办事项', subagent: '子代理', changes: '会话改动' },
  dismiss: '关闭面板',
  close: '关闭',
  noQueue: '当前没有排队中的消息',
  waits: '排队中',
  isSending: '发送中',
  noTodos: '当前会话没有待办',
  noSubagents: '当前会话没有子代理',
  noChanges: '当前会话没有文件改动',
  beforeFirst: '首轮之前的改动',
  noText: '（无文本消息）',
  round: (title: string, additions: number, deletions: number) => `${title}，+${additions} -${deletions}`,
} as const;
