export const modelTexts = {
  title: '选择模型',
  closeBeside: '关闭模型选择',
  search: '搜索模型…',
  count: (count: number) => `${count} 个模型`,
  provider: (name: string, count: number, isOpen: boolean) => `${name}，${count} 个模型，${isOpen ? '收起' : '展开'}`,
  choose: (label: string) => `切换到 ${label}`,
  vision: 'Vision',
  thinks: '推理',
  unsure: '能力待确认',
  largest: (size: string) => ` / 最大 ${size}`,
  declared: (limit: number, largest: number | null) => `目录声明上下文 ${limit}${largest === null ? '' : `，最大 ${largest}`}`,

  thinking: '推理强度',
  thinkingNow: (level: string) => `推理强度，当前 ${level}，按住左右滑动切换，松手确认`,
  thinkingUnsure: '推理能力待确认',
  thinkingFailed: (reason: string) => `设置推理强度失败：${reason}`,
  context: (size: string, largest: string | null) => `当前会话上下文 ${size}${largest === null ? '' : ` · 最大 ${largest}`}`,

  switching: '正在切换模型…',
  notConnected: '连接电脑后可切换会话模型',
  tryAgain: '请重试',

  loading: '正在加载模型…',
  unavailable: '模型目录暂时不可用，请稍后重试',
  loadAgain: '重新加载',
  noProviders: '暂无已配置提供商，请在 PC 端设置',
  noMatch: '无匹配模型',
} as const;
