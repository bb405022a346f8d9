// What people read of something that they have done and nobody has confirmed.

const zh = {
  outcome: {
    title: '没有收到答复',
    advice: '可能已经完成。请先查看结果，再决定是否重试。',
    unknown: '没有收到答复，可能已完成，请先查看',
  },
};

const en: typeof zh = {
  outcome: {
    title: 'No answer',
    advice: 'It may have been done. Look before you try again.',
    unknown: 'No answer came, but it may have been done: look first',
  },
};

export const outcomeCopy = { zh, en };
