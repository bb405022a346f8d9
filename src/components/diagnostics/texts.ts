// What people read where the app tells how it fares, in the language of their phone.

export const historyTexts = {
  zh: {
    back: '返回',
    title: '我的连接 · 近 7 天失败率',
    signedOut: '请先登录后查看。',
    loading: '读取统计中',
    nothing: '暂无数据',
    failures: (count: number) => `（失败 ${count} 次）`,
    basis: '按全部已上报的手机连接尝试计算',
    perHour: '每小时失败次数',
    scale: (top: number) => `纵轴 0–${top} 次 · 空白表示该小时无记录`,
    failed: (count: number) => `失败 ${count} 次`,
    noRecords: '无记录',
    offline: 'PC 离线，仍可查看已上报的记录。',
    refresh: '刷新',
    expired: '登录已过期，请重新登录。',
    unreadable: '暂时无法读取云端统计，请检查网络后重试。',
  },
  en: {
    back: 'Back',
    title: 'My connections · 7-day failure rate',
    signedOut: 'Please sign in to view your statistics.',
    loading: 'Loading statistics',
    nothing: 'No data',
    failures: (count: number) => `(${count} failures)`,
    basis: 'Based on all reported phone connection attempts',
    perHour: 'Failures per hour',
    scale: (top: number) => `0–${top} failures · Gaps mean no records`,
    failed: (count: number) => `${count} failed`,
    noRecords: 'No records',
    offline: 'PC offline. Previously reported records are still available.',
    refresh: 'Refresh',
    expired: 'Session expired. Please sign in again.',
    unreadable: 'Could not load cloud statistics. Check your connection and try again.',
  },
} as const;

export type HistoryTexts = (typeof historyTexts)['zh' | 'en'];
