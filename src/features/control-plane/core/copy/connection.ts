// What people read of the connection to their computer.

const zh = {
  paths: {
    lan: '局域网直连',
    direct: 'P2P 直连',
    relay: '加速中继',
    fallback: '备用通道',
    pending: '路径确认中',
    offline: '未连接',
  },
  readiness: {
    none: '未开始',
    'local-visible': '本地可见',
    'network-ready': '网络已通',
    'facts-ready': '事实已就绪',
  },
  reasons: {
    none: '',
    'network-offline': '当前网络不可用',
    'device-none': '未选择电脑',
    'device-loading': '正在恢复电脑选择',
    'device-error': '电脑选择暂时无法读取',
    'pc-unreachable': '电脑暂未连接',
    'stream-degraded': '实时更新未就绪',
    'sync-failed': '同步未完成',
    authorization: '登录或授权需要更新',
  },
  actions: {
    none: '',
    retry: '重试连接',
    'choose-device': '选择设备',
  },
  writable: '可以正常操作',
  readOnly: '已有内容可查看；提交类操作要等事实就绪',
  readOnlyShort: '只读',
  hintChooseDevice: '请用上方的设备卡选择电脑',
  title: (label: string) => `当前：${label}`,
  banner: {
    noNetwork: {
      text: '手机当前没有网络',
      details: '连上 Wi-Fi 或移动网络后会自动恢复；已有本地内容和草稿保持可用。',
    },
    syncing: {
      text: '正在同步最新状态…',
      details: '已有内容和草稿保持可用，恢复连接不代表数据已同步完成。',
    },
    syncRetrying: {
      text: '同步暂未完成，正在重试…',
      details: '已有内容和草稿保持可用，恢复连接不代表数据已同步完成。',
    },
    authorization: {
      text: '登录或授权需要更新',
      details: '已有本地内容仍可查看，恢复后自动同步。',
    },
    pcUnreachable: {
      text: '电脑暂未连接',
      details: '已有本地内容仍可查看，恢复后自动同步。',
    },
    restoring: {
      text: '正在恢复实时更新…',
      details: '电脑连接可用，实时更新仍在恢复；已有内容和草稿保持可用。',
    },
    connecting: {
      text: '正在连接电脑…',
      details: '正在恢复到已选电脑的连接，已有本地内容和草稿保持可用。',
    },
    appDirectPending: {
      text: '应用部分功能等待直连',
      details: '已有内容仍可查看，支持备用通道的内容可继续加载；文件和其他需要直连的操作将在连接恢复后可用。',
    },
  },
};

const en: typeof zh = {
  paths: {
    lan: 'LAN direct',
    direct: 'P2P direct',
    relay: 'Relayed',
    fallback: 'Fallback channel',
    pending: 'Path pending',
    offline: 'Not connected',
  },
  readiness: {
    none: 'Not started',
    'local-visible': 'Local content visible',
    'network-ready': 'Network ready',
    'facts-ready': 'Facts ready',
  },
  reasons: {
    none: '',
    'network-offline': 'This network is unavailable',
    'device-none': 'No computer selected',
    'device-loading': 'Restoring the computer selection',
    'device-error': 'The computer selection cannot be read',
    'pc-unreachable': 'The computer is not connected',
    'stream-degraded': 'Live updates are not ready',
    'sync-failed': 'Sync did not finish',
    authorization: 'Sign-in or authorization needs attention',
  },
  actions: {
    none: '',
    retry: 'Retry connection',
    'choose-device': 'Choose device',
  },
  writable: 'Ready for normal use',
  readOnly: 'Existing content is available; submitting waits for facts to be ready',
  readOnlyShort: 'Read-only',
  hintChooseDevice: 'Pick a computer in the device card above',
  title: (label: string) => `Now: ${label}`,
  banner: {
    noNetwork: {
      text: 'Your phone has no network',
      details: 'It will recover after Wi-Fi or mobile data returns; local content and drafts stay available.',
    },
    syncing: {
      text: 'Syncing the latest state…',
      details: 'Existing content and drafts stay available; a recovered connection does not mean data has synced.',
    },
    syncRetrying: {
      text: 'Sync has not finished, retrying…',
      details: 'Existing content and drafts stay available; a recovered connection does not mean data has synced.',
    },
    authorization: {
      text: 'Sign-in or authorization needs attention',
      details: 'Local content stays available and sync resumes after recovery.',
    },
    pcUnreachable: {
      text: 'The computer is not connected',
      details: 'Local content stays available and sync resumes after recovery.',
    },
    restoring: {
      text: 'Restoring live updates…',
      details: 'The computer connection works but live updates are still recovering; content and drafts stay available.',
    },
    connecting: {
      text: 'Connecting to the computer…',
      details: 'Restoring the connection to the selected computer; local content and drafts stay available.',
    },
    appDirectPending: {
      text: 'Some app features wait for a direct path',
      details:
        'Existing content stays visible and fallback-capable content can load; files and direct-only actions resume when the connection recovers.',
    },
  },
};

export const connectionCopy = { zh, en };
