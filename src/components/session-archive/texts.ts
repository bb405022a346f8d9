export const archiveTexts = {
  title: '压缩前原文',
  badge: '归档 · 只读',
  note: '这段历史已被压缩出模型上下文以节省 tokens；原文完整保留，仅供回看。',
  retry: '重试',
  pressToRetry: '点击重试',
  start: '已到会话开头',
  failures: {
    not_found: '找不到这次压缩的归档原文（会话或压缩记录已不存在）',
    unavailable: '当前连接方式暂不支持查看归档原文，请切换到 Wi-Fi 局域网或 P2P 直连后重试',
    network: '归档原文读取失败，请检查连接后重试',
  },
} as const;
