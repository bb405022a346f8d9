// What people read while the history of the computer's work is brought up to date.

const zh = {
  offline: '对方设备不在线',
  sync: '同步',
  syncing: '同步中…',
  recent: '同步最近 20 个工作会话',
  localError: '本地工作历史暂不可读，可重试同步',
  failure: '同步失败，请重试',
  unsupported: '当前电脑尚未支持批量同步',
  unnamed: '未命名会话',
  openOriginal: '点按获取原件',
  noOriginal: '原件暂不可用',
  download: '确认下载',
  opening: '正在获取原件…',
  freeFallback: '正在使用免费体验额度下载文件',
  alignmentTimeout: '工作历史同步超时，草稿和原请求号已保留，可重试',
  alignmentOwner: '账号或电脑已变化，草稿和原请求号已保留',
  alignmentFailure: '工作历史同步失败，草稿和原请求号已保留',
  result: (synced: number, unreadable: number, more: boolean) =>
    `已同步 ${synced} 个会话${unreadable === 0 ? '' : `，${unreadable} 个暂不可读`}。${more ? '可再次同步继续读取。' : ''}`,
};

const en: typeof zh = {
  offline: 'The other device is offline',
  sync: 'Sync',
  syncing: 'Syncing…',
  recent: 'Sync the last 20 work conversations',
  localError: 'Local work history is unavailable. Try syncing again.',
  failure: 'Sync failed. Try again.',
  unsupported: 'This computer does not support syncing conversations in bulk yet',
  unnamed: 'Untitled conversation',
  openOriginal: 'Tap to open original',
  noOriginal: 'The original is unavailable',
  download: 'Confirm download',
  opening: 'Opening the original…',
  freeFallback: 'Downloading this file using the free transfer allowance',
  alignmentTimeout: 'Work history sync timed out. Your draft and original request are saved for retry.',
  alignmentOwner: 'The account or computer changed. Your draft and original request are saved.',
  alignmentFailure: 'Work history sync failed. Your draft and original request are saved.',
  result: (synced: number, unreadable: number, more: boolean) =>
    `Synced ${synced} conversations${unreadable === 0 ? '' : `, ${unreadable} unavailable`}.${more ? ' Sync again to continue.' : ''}`,
};

export const workHistoryCopy = { zh, en };
