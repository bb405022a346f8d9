export const scenarioTexts = {
  title: '矩阵场景标签',
  placeholder: '如 resume-5g-30s（小写字母、数字、- _）',
  note: '仅供真机矩阵打标，重启后清空',
} as const;
