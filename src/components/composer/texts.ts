// What people read while they write to Orvo.
import { SMALL_IMAGE_MAX_PER_PROMPT } from '../../features/control-plane/prompts/model/small-prompt-image';

export const composerTexts = {
  placeholder: '给 Orvo 发消息…',
  input: '消息输入框',
  send: '发送',
  sendQueued: '发送（排队）',
  stop: '停止生成',
  preparing: '正在准备发送…',
  removeAttachment: (name: string) => `移除附件 ${name}`,
  notUploaded: ' · 待上传',
  uploaded: (percent: number) => ` · ${percent}%`,
  phoneFull: '手机可用空间不足，附件未保存',

  draftUnreadable: (reason: string) => `草稿无法读取：${reason || '请重试'}`,
  draftNotSaved: (reason: string) => `草稿未保存：${reason || '请重试'}`,
  draftNotSavedPlain: '草稿未保存',
  noteNotSaved: '视频说明草稿未保存',
  readAgain: '重新读取',
  readAgainDetails: '先再读一次。仍然读不出来时，原文件另存，新消息照常发送。',
  sendFailed: '发送失败',
  preparationFailed: '发送准备失败，草稿已保留',
  sendRest: '先发其余',
  sendRestDetails: (names: readonly string[]) => `可以先发送其余内容，${names.map((name) => `「${name}」`).join('')}留在输入框里。`,
} as const;

export const attachTexts = {
  open: '添加附件',
  closeBeside: '关闭附件面板',
  original: '发送原图',
  camera: { name: '拍照', hint: '调用相机' },
  library: { name: '相册', hint: `图片（≤${SMALL_IMAGE_MAX_PER_PROMPT} 张）/ 视频（1 个，自动抽帧）` },
  document: { name: '文件', hint: 'PDF / 文档 / 压缩包' },
  cancel: '取消',
  tooLarge: (megabytes: number) => `文件超过 ${megabytes}MB 上限`,
  originalTooLarge: (megabytes: number) => `原图超过 ${megabytes}MB 上限`,
  originalUnreadable: '无法读取原图大小，请重新选择图片',
  originalUnknown: '无法识别原图格式，请通过文件发送',
  unnamedVideo: '未命名视频',
  video: (name: string, details: readonly string[]) => `〔视频 ${name}${details.length === 0 ? '' : `(${details.join('/')})`}〕`,
  seconds: (value: string) => `时长 ${value}s`,
  megabytes: (value: string) => `大小 ${value}MB`,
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
