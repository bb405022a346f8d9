// What people read while they write to Orvo.

export const composerTexts = {
  placeholder: '给 Orvo 发消息…',
  input: '消息输入框',
  send: '发送',
  sendQueued: '发送（排队）',
  stop: '停止生成',
  preparing: '正在准备发送…',
  removeAttachment: (name: string) => `移除附件 ${name}`,
  notUploaded: ' · 待上传',

  draftUnreadable: (reason: string) => `草稿无法读取：${reason || '请重试'}`,
  draftNotSaved: (reason: string) => `草稿未保存：${reason || '请重试'}`,
  draftNotSavedPlain: '草稿未保存',
  noteNotSaved: '视频说明草稿未保存',
  readAgain: '重新读取',
  readAgainDetails: '先再读一次。仍然读不出来时，原文件另存，新消息照常发送。',
  sendFailed: '发送失败',
  preparationFailed: '发送准备失败，草稿已保留',
  cannotCarry: (name: string) => `当前版本还不能发送附件“${name}”，草稿已保留`,
} as const;

export const voiceTexts = {
  toVoice: '切换语音输入',
  toKeyboard: '切换键盘输入',
  holdLabel: '按住说话',
  hold: '按住 说话',
  letGo: '松开 结束',
  transcribing: '语音输入',
  writing: '正在转写语音…',
  refused: '需要麦克风权限才能语音输入',
  failed: '语音转写失败，请重试',
} as const;

export const mentionTexts = {
  list: '选择应用',
  mention: (name: string) => `提及${name}`,
  notInstalled: '未安装',
  searching: '正在查找应用…',
  notFound: '应用列表读取失败',
} as const;
