// What people read where they set the app up.
import type { UiData } from '../../features/control-plane/core/state';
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
