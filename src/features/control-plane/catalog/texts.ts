// What the user reads when the model of new sessions cannot be shown or changed.
export const catalogTexts = {
  notConnected: '连接或工作区已变化，请重试',
  notRead: '工作区默认配置读取失败，请重试',
  modelGone: '工作区默认模型已不可用，请重新选择',
  noDefault: '工作区初始默认模型无法确认，请选择模型',
  modelsChanged: '模型目录已变化，请重新选择模型',
  modelUnknown: '当前模型尚未确认，请重新选择模型',
  levelUnknown: '推理档不可用，请重新选择',
  notReady: '工作区默认配置尚未确认，请重试',
  changedElsewhere: '工作区默认配置已在另一端修改，已读取当前配置',
  notSaved: (reason: string) => `默认配置未保存：${reason || '请重试'}`,
} as const;
