export const checkpointTexts = {
  notKept: {
    title: '手机没能存下最新的会话',
    message: '电脑上的内容不受影响。下次打开应用时，没有网络就只能看到较早的内容。多半是手机空间不足，清理后会自动恢复。',
  },
} as const;
