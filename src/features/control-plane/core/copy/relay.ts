// What people read when a relay carries files.

const zh = {
  relayLimit: {
    quotaLow: '今日中档文件中继额度不足',
    quotaEmpty: '今日中档文件中继额度已用完',
    account: '当前账号的实时中继暂被限流',
    node: '当前中继节点繁忙',
    noAlternative: '暂无可用替代路径，请等待或稍后重试',
    noTime: '服务端尚未给出恢复时间。',
    recovery: (time: string) => `预计 ${time}（北京时间）恢复。`,
    separator: '、',
    remaining: (bytes: number) => ` 剩余 ${bytes} B。`,
    alternatives: {
      direct: '等待电脑直连',
      lan: '切回局域网',
      fallback: '改用备用通道',
      wait: '稍后重试',
    },
    detail: (dailyQuota: boolean, recovery: string, alternatives: string, available: boolean) =>
      dailyQuota
        ? `文字与控制仍可用。${recovery} 小图不扣中档日额，但仍可能受实时拥塞限制。${available ? `可用：${alternatives}。` : alternatives}`
        : `文字、心跳、取消与撤权仍可用。${recovery} ${available ? `附件需等待真实可用路径：${alternatives}。` : alternatives}`,
  },
  relayReceipt: {
    pending: '附件已保存，电脑确认未完成',
    received: '已收到电脑附件',
    close: '关闭',
    open: '打开',
  },
};

const en: typeof zh = {
  relayLimit: {
    quotaLow: 'Insufficient medium-file relay allowance',
    quotaEmpty: "Today's medium-file relay allowance is used up",
    account: 'Real-time relay is temporarily limited for this account',
    node: 'The relay node is busy',
    noAlternative: 'No alternative path is available. Wait or retry later.',
    noTime: 'The server has not given a recovery time.',
    recovery: (time: string) => `Recovery is expected around ${time} (UTC+08:00).`,
    separator: ', ',
    remaining: (bytes: number) => ` Remaining: ${bytes} B.`,
    alternatives: {
      direct: 'wait for a direct computer link',
      lan: 'switch back to LAN',
      fallback: 'use the fallback channel',
      wait: 'retry later',
    },
    detail: (dailyQuota: boolean, recovery: string, alternatives: string, available: boolean) =>
      dailyQuota
        ? `Text and control stay available. ${recovery} Small images are free of the daily allowance but may still be limited by live congestion. ${available ? `Available: ${alternatives}.` : alternatives}`
        : `Text, heartbeat, cancellation and revoke stay available. ${recovery} ${available ? `Attachments wait for a real alternative: ${alternatives}.` : alternatives}`,
  },
  relayReceipt: {
    pending: 'File saved. Waiting for the computer to confirm.',
    received: 'File received from the computer',
    close: 'Close',
    open: 'Open',
  },
};

export const relayCopy = { zh, en };
