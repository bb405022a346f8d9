// What people read of a message that the computer has not confirmed.

const zh = {
  outbox: {
    queued: '排队中',
    sending: '发送中',
    unknown: '待核对',
    delivered: '已送达',
    failed: '发送失败',
  },
  deliveryActions: {
    withdraw: '撤回本机排队消息',
    recall: '请求电脑撤回',
    confirmRecall: '确认请求电脑撤回',
    recallUnknown: '未确认撤回，请查看消息状态。',
    query: '重试查询',
    retry: '重试原发送',
    checking: '只查询原请求，不会重复发送。暂时查不到可稍后再试。',
    original: '原发送记录已保留，重试会沿用同一条消息。',
    paused: '已暂停 · 等待恢复',
    steer: '排队中 · 下一次请求时注入',
    followUp: '排队中 · 当前任务结束后发送',
    confirming: '等待发送确认',
  },
};

const en: typeof zh = {
  outbox: {
    queued: 'Queued',
    sending: 'Sending',
    unknown: 'Awaiting receipt',
    delivered: 'Delivered',
    failed: 'Send failed',
  },
  deliveryActions: {
    withdraw: 'Withdraw from this phone',
    recall: 'Ask computer to recall',
    confirmRecall: 'Confirm recall request',
    recallUnknown: 'Recall was not confirmed. Check the message status.',
    query: 'Check again',
    retry: 'Retry original message',
    checking: 'Checking the original request without sending it again.',
    original: 'The original message is saved and will be used for the retry.',
    paused: 'Paused · Waiting to resume',
    steer: 'Queued for the next request',
    followUp: 'Queued until the current task finishes',
    confirming: 'Waiting for confirmation',
  },
};

export const deliveryCopy = { zh, en };
