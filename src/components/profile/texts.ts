// What people read on the page of their account and computers.

export const profileTexts = {
  title: '我的',
  back: '返回会话首页',
  devices: '连接的电脑',
  diagnostics: '诊断',
  diagnosticsEntry: { title: '诊断（开发者）', subtitle: '实时状态 · 延迟测试 · 事件环 · 复制日志' },
  failureHistory: { zh: '我的连接 · 近 7 天失败率', en: 'My connections · 7-day failure rate' },
  footer: (buildStamp: string) => `Orvo Mobile · 与家里电脑协同 · 构建 ${buildStamp}`,
} as const;

export const accountTexts = {
  card: '账户信息',
  /** Stands for a name that is not there. */
  balance: '积分余额',
  credits: '积分',
  noBalance: '—',
  balanceUse: '积分用于全部 AI 调用',
  balanceOld: '余额暂未更新，显示上次读取的数据',
  balanceMissing: '余额暂时不可用',
  recharge: '充值',
  statement: '账单',
  logout: '退出登录',
  logoutQuestion: '将清除本机登录态与缓存，确定退出？',
  unsentStays: '未发送的草稿和消息会留在本机。',
  stay: '取消',
  leave: '退出',
} as const;

export const deviceTexts = {
  card: '当前连接的电脑',
  chosenMissing: '已选择的电脑暂未找到',
  none: '未选择电脑',
  connected: '已连接',
  notConnected: '未连接',
  workspace: (label: string) => `工作区 ${label}`,
  path: (stateLine: string) => `当前连接方式：${stateLine}`,
  switch: '切换设备',
  choose: '选择要连接的电脑',
  close: '关闭设备列表',
  unknownPlatform: '未知系统',
  connecting: '连接中',
  inStep: '在线 · 会话与 App 实时同步',
  lastSeen: (time: string) => `离线 · 最后在线 ${time}`,
  running: '运行中',
  online: '在线',
  readAgain: '重试读取电脑列表',
  install: '手机端是电脑端的遥控器。请先在电脑上安装 Orvo，并登录同一账号。',
  download: '前往官网下载电脑端',
  downloadSpoken: '前往官网下载 Orvo 电脑端',
  installed: '安装并登录后返回这里选择电脑。云电脑暂未开放。',
  allOffline: '电脑当前都离线，请在电脑端登录同一账号并保持在线',
  refresh: '刷新电脑列表',
  retry: '重试',
  failed: '连接失败，请重试',
  downloadFailed: (host: string) => `官网未能打开，请重试，或在电脑浏览器访问 ${host}`,
} as const;
