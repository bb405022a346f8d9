// What people read where they set the app up.
import type { UiData } from '../../features/control-plane/core/state';
import type { UsageStats } from '../../features/control-plane/storage/model/display-payloads';
import type { ThemeAppearance } from '../../theme/theme-preferences';

export const themeTexts = {
  section: '主题',
  appearance: '外观',
  appearanceSpoken: '外观模式',
  appearances: [
    { value: 'system', label: '跟随系统' },
    { value: 'dark', label: '深色' },
    { value: 'light', label: '浅色' },
  ] satisfies readonly { readonly value: ThemeAppearance; readonly label: string }[],
  families: '主题色族',
  reserved: '预留',
  reservedSpoken: (label: string) => `${label}（预留）`,
  note: '主题切换即时生效；极光紫 / 晨白为预留族，后续版本开放',
} as const;

export const soundTexts = {
  section: '声音',
  sound: { title: '提示音', subtitle: '回合完成或 AI 提问到达时播放一声', spoken: '提示音开关' },
  tone: { title: '音色', subtitle: '点按试听即选中', spoken: (name: string) => `音色，当前${name}，点击选择并试听` },
  haptic: { title: '震动', subtitle: '回合完成或 AI 提问到达时震动一下', spoken: '震动开关' },
  tones: '提示音音色',
  closeTones: '关闭音色选择',
  toneSpoken: (name: string, chosen: boolean) => `${name}${chosen ? '，当前选中' : ''}，点击试听`,
} as const;

export const usageTexts = {
  section: '用量',
  away: { title: '用量统计', subtitle: '连接电脑后可查看' },
  offline: '离线，显示上次读取的用量',
  notRead: '用量暂未更新，显示上次读取的数据',
  ranges: '统计范围',
  choices: [
    { value: 'day', label: '今日' },
    { value: 'week', label: '近 7 天' },
    { value: 'month', label: '近 30 天' },
  ] satisfies readonly { readonly value: UsageStats['range']; readonly label: string }[],
  tokens: 'tokens',
  cost: '费用',
  messages: '消息数',
  noCost: '—',
  empty: '暂无用量数据',
  emptyRange: '该范围内暂无用量',
  model: (provider: string, tokens: string, share: number) => `${provider === '' ? '' : `${provider} · `}${tokens} tokens · ${share}%`,
  note: '订阅制模型费用按价格表忠实显示（可能为 ¥0.000）；账户余额以积分卡为准',
} as const;

export const dataTexts = {
  section: '数据',
  workspace: { title: '工作区', subtitle: '浏览并选择电脑上的目录', spoken: '工作区，选择电脑上的工作目录' },
  share: {
    title: '导出会话并分享',
    subtitle: (name: string) => `「${name}」导出 HTML 后走系统分享面板`,
    spoken: (name: string) => `导出会话并分享，${name}`,
    nothing: '暂无会话可导出',
  },
  shareTitle: '导出会话',
  notExported: '导出失败',
  notShared: '分享失败',
  tryAgain: '请重试',
  noSharing: '当前设备不支持分享面板',
} as const;

export const sleepTexts = {
  section: '电脑睡眠',
  modes: [
    { value: 'default', label: '默认', hint: '保持电脑系统当前的睡眠设置，不做任何干预' },
    { value: 'never_on_ac', label: '电源供电下永不休眠', hint: '只要插着电源（非电池供电），熄屏、合盖都不休眠' },
  ],
  unsupported: '当前 PC 平台不支持电源控制（仅 macOS/Windows）',
  tooOld: 'PC 端版本过旧，请重启桌面端后重试',
  notRead: '电源设置读取失败（PC 未在线或桌面端未启动）',
  notSet: '设置失败——PC 未响应，请重试',
} as const;

export const powerSaveTexts = {
  section: '省电',
  levels: [
    { value: 'performance', label: '流畅', hint: '实时合帧刷新，体验最佳，耗电量相对高' },
    { value: 'balanced', label: '均衡', hint: '合帧 0.4 秒、状态走表 2.5 秒，体验与耗电折中' },
    { value: 'saver', label: '省电', hint: '合帧 1 秒、走表 5 秒、收口设备列表自动刷新；任何更新间隔不超过 10 秒' },
  ] satisfies readonly { readonly value: UiData['powerSaveLevel']; readonly label: string; readonly hint: string }[],
} as const;

export const aboutTexts = {
  section: '关于',
  row: '关于 Orvo Mobile',
  name: 'Orvo Mobile',
  version: (version: string) => `v${version}`,
  versionSpoken: (version: string) => `版本 v${version}`,
  environments: { dev: '开发环境', test: '测试环境', production: '生产环境' },
  tagline: '与家里电脑协同的 AI 助手。',
  close: '关闭',
  closeSpoken: '关闭关于',
  diagnosticsOn: { title: '诊断入口已开启', message: '「我的」页将显示「诊断（开发者）」入口。' },
  diagnosticsOff: { title: '诊断入口已关闭', message: '「我的」页诊断入口已隐藏。' },
} as const;
