// What people read where they see how their phone is connected, and what it reports of that.
import type { deviceConnectionLocale } from '../../features/control-plane/core/copy/copy';

const zh = {
  section: '连接',
  spoken: (path: string, readiness: string) => `${path}，${readiness}`,
  report: { title: '连接质量上报', subtitle: '去标识上报连接耗时与通路，不含地址与内容', spoken: '连接质量上报开关' },
  reported: '已上报的连接遥测',
  idle: '删除历史不等于关闭上报；关闭上报也不会删除历史',
  deleting: '正在删除…',
  deleted: (count: number) => `已删除 ${count} 条`,
  notDeleted: (reason: string) => `删除失败：${reason}`,
  unconfirmed: '没有收到答复，可能已经删除。可以再删除一次。',
  delete: '删除',
  deleteSpoken: '删除已上报的连接遥测',
  question: '删除已上报的连接遥测？',
  meaning: '只删除服务端已收到的本账号连接遥测；不会改变上报开关，删除后不可恢复。',
  cancel: '取消',
  share: '分享诊断信息',
};

const en: typeof zh = {
  // The page's titles are in one language.
  section: zh.section,
  spoken: zh.spoken,
  report: {
    title: 'Connection quality reporting',
    subtitle: 'De-identified timings and paths only; no address or content',
    spoken: 'Connection quality reporting',
  },
  reported: 'Reported connection telemetry',
  idle: 'Deleting history does not turn reporting off; turning reporting off does not delete history',
  deleting: 'Deleting…',
  deleted: (count) => `Deleted ${count} record(s)`,
  notDeleted: (reason) => `Delete failed: ${reason}`,
  unconfirmed: 'No answer came, so it may have been deleted. You can delete it once more.',
  delete: 'Delete',
  deleteSpoken: 'Delete reported telemetry',
  question: 'Delete reported telemetry?',
  meaning:
    'This deletes connection telemetry the server already received for this account. It does not change the reporting switch and cannot be undone.',
  cancel: 'Cancel',
  share: 'Share diagnostics',
};

export const connectionTexts: Readonly<Record<ReturnType<typeof deviceConnectionLocale>, typeof zh>> = { zh, en };
