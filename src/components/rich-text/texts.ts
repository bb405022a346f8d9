/** What stands where a picture will be, or cannot be. */
export const pictureTexts = {
  picture: '图片',
  show: (host: string) => `显示 ${host} 的图片`,
  loading: '正在加载图片…',
  broken: (label: string) => `${label}：图片无法显示`,
} as const;

/** What a screen reader calls the box in front of one. */
export const TASK = '任务';
