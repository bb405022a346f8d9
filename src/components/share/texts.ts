// What people read while files of other apps arrive.

export const shareTexts = {
  page: '接收文件',
  title: '分享到 Orvo',
  hint: '文件将加入新会话草稿，确认发送后才上传。',
  busy: '正在接收并保存文件…',
  failed: '文件接收失败，请重试',
  notRemoved: '移除失败，请重试',
  remove: '移除待接收记录',
  removeSpoken: (name: string) => `移除待接收文件 ${name}`,
  nothing: '没有待接收的文件。请从其他应用的分享菜单选择 Orvo。',
  again: '重试导入',
  home: '返回新会话',
  tooLarge: '文件超过当前附件大小或存储配额限制',
  notSaved: '文件未能保存到草稿，请重试；仍失败时可重新分享',
  /** Another try finds the same. */
  notWhole: '文件未能完整接收，请重新分享；可移除这条待接收记录',
  gates: {
    loading: { text: '正在加载 Orvo…', action: '' },
    'signed-out': { text: '请先登录，文件会保留在手机上。', action: '去登录' },
    'first-message': { text: '请先处理上一条待发送消息，再导入这些文件。', action: '查看待发送消息' },
    'no-workspace': { text: '请先选择电脑和工作区，文件会保留在手机上。', action: '选择电脑或工作区' },
  },
} as const;
