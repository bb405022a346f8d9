export const statusTexts = {
  showDetails: (text: string) => `${text}，查看状态详情`,
  moreActions: '更多操作…',
  close: '关闭',
  cancel: '取消',
  closeMenu: '收起菜单',
  /** Closes a dialog that asks nothing. */
  understood: '好',
  actionFailed: '操作失败',
  backToStatus: '返回状态',
} as const;

/** What the health notice says of the choice of a computer and of a sync that gave up; it knows no other language. */
export const healthTexts = {
  retry: '重试连接',
  chooseDevice: '选择设备',
  restoringChoice: '正在恢复电脑选择…',
  connectingChoice: '正在连接已选电脑…',
  unreadableChoice: '电脑选择暂时无法读取',
  noChoice: '请选择一台电脑',
  noChoiceDetails: '在电脑安装 Orvo 桌面端并登录同一账号，保持桌面端在线。',
  recoveryDetails: '恢复后自动更新，已有内容和草稿仍可查看。',
  syncFailed: '同步未完成',
  syncFailedDetails: '自动重试已停止；已有缓存和草稿保留，可手动重试。',
} as const;
