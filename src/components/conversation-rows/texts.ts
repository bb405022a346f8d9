import type { PermissionRow, SubagentRow } from '../../features/control-plane/sessions/model/rows/chat-row';

/** What the rows of a conversation say by themselves. How a message fares is told in the words of the connection. */
export const rowTexts = {
  turnTook: (duration: string) => `本轮耗时 ${duration}`,
  file: { image: '图片', 'file-text': '附件' },

  toolCalls: (count: number) => `工具调用 ${count} 次`,
  callingTool: '正在调用工具',
  thought: '思考',
  thinking: '正在思考',
  activities: '活动记录',
  steps: (count: number) => `共 ${count} 项`,
  toolGroup: (title: string, count: number) => `工具组：${title}，共 ${count} 项`,
  showResult: (title: string, failed: boolean) => `${title}，${failed ? '出错' : '已完成'}，查看原始数据`,
  viewedImages: (count: number) => `已查看 ${count} 张图像`,
  moreImages: '显示更多图像',
  callDetails: '调用详情',

  totalCalls: (count: number) => `共 ${count} 次调用`,
  subagent: {
    running: '运行中',
    done: '已完成',
    error: '失败',
    aborted: '被中止',
  } satisfies Readonly<Record<SubagentRow['status'], string>>,
  doing: (tool: string, detail?: string) => `正在：${tool}${detail ? `：${detail}` : ''}`,
  stopSubagent: '停止子代理',
  stopFailed: '停止子代理失败',
  tryLater: '请稍后重试',

  permission: '权限',
  decision: { allow: '已允许', always: '始终允许', deny: '已拒绝' } satisfies Readonly<Record<PermissionRow['decision'], string>>,
  question: '提问',
  outcome: {
    timed_out: '已超时',
    error: '提问失败',
    unavailable: '结果未确认',
    redirected: '已转为讨论',
    cancelled: '已取消',
    answered: '已回答',
    skipped: '已跳过',
  },

  messageActions: '消息操作',
  youSaid: '我说',
  orvoSaid: 'Orvo 说',
  rawMessage: '查看原始报文',
  recharge: '去充值',
  retry: '重试',
  runFailed: '运行出错',
  unsupported: '暂不支持的消息类型',

  compacted: (from: string, to: string) => `上下文已压缩 ${from}→${to}`,
  compactedSpoken: (from: number, to: number) => `上下文已压缩 ${from} 到 ${to}`,
  openArchive: '查看压缩前原文',
  summary: '压缩摘要',
  summarySpoken: (text: string) => `压缩摘要：${text}`,
  before: (tokens: string) => `压缩前 ${tokens}`,

  todos: (total: number, done: number) => `${total} 项待办${done > 0 ? ` · 已完成 ${done} 项` : ''}`,
  todosSpoken: (total: number, done: number) => `${total} 项待办，已完成 ${done} 项`,
  jobsDone: '后台工作完成',
  jobsSpoken: (count: number) => `后台工作完成，共 ${count} 项`,
  jobsHint: (count: number, expanded: boolean) => `${count} 项 · ${expanded ? '收起' : '点击展开'}`,
  onlyBeginning: '输出较长，这里只显示开头部分',
} as const;
