export const appTexts = {
  back: '返回',
  retry: '重试',
  untitled: '应用',
  opening: '即将打开应用',
  notOpened: '应用尚未打开',
  checking: '正在确认应用权限…',
  gone: '当前电脑未安装此应用',
  reconnect: '重试连接',
  reconnectSpoken: '重试应用连接',
  private: '仅授权账号可用',
  copyDiagnosis: '复制诊断',
  copied: '已复制,发给我排查',
} as const;
