export const homeTexts = {
  title: '新会话',
  openHistory: '打开历史会话抽屉',
  timers: (count: number) => `定时任务，${count} 条，点击查看`,
  placeholder: '给 Orvo 发消息…',
  starter: (label: string) => `${label}，点击填入输入框`,
  model: '模型',
  modelChip: (label: string | null) => `当前模型 ${label ?? '未选择'}，点击切换；推理强度在面板内拖动切换`,
  workspaceChip: (label: string) => `当前工作区 ${label}，点击切换`,
  chooseComputer: '请选择电脑后编辑草稿',
  repository: (type: string, name: string, branch: string) => `${type} 仓库 ${name}，${branch}`,

  endArranging: '退出编辑',

  readAgain: '重新读取',
  chooseModel: '选择模型',

  modelUnsure: '默认模型尚未确认，草稿已保留',
  workspaceChanged: '工作区已变化，草稿已保留',
  choiceChanged: '发送选项已变化，请重试，草稿已保留',
  failed: (reason = '消息未能保存') => `${reason.replace(/。$/, '')}。内容已放回输入框，可修改后重新发送。`,
  failedElsewhere: (workspace: string, text: string) => `为「${workspace}」写的消息没有送到电脑，切换到该工作区可重新发送：${text}`,
} as const;
