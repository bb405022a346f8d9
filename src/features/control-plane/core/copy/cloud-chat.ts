// What people read of the chat without a computer.

const zh = {
  title: '云聊天',
  unavailable: '请登录已开通云聊天的隔离测试账号',
  create: '新建云聊天',
  untitled: '未命名云聊天',
  prompt: '输入消息',
  resume: '继续原消息',
  send: '发送',
  refresh: '同步',
  cancel: '取消生成',
  waiting: '正在等待回复…',
  error: '云聊天暂不可用，原消息已保留，可稍后重试',
};

const en: typeof zh = {
  title: 'Cloud chat',
  unavailable: 'Sign in with an enabled test account',
  create: 'New cloud chat',
  untitled: 'Untitled cloud chat',
  prompt: 'Enter a message',
  resume: 'Resume original message',
  send: 'Send',
  refresh: 'Sync',
  cancel: 'Stop generating',
  waiting: 'Waiting for a reply…',
  error: 'Cloud chat is unavailable. Your original message is saved for retry.',
};

export const cloudChatCopy = { zh, en };
