// Everything that helps to explain what a phone did, as one text for whoever helps.
import type { RequestMetric } from '../../clients/model/request-metric';
import type { RecentLinkAttempt } from './link-attempt';
import { formatBytes, type TrafficRecording } from './traffic-recording';

interface Counted {
  readonly bytesUp: number;
  readonly bytesDown: number;
  readonly countUp: number;
  readonly countDown: number;
}

export interface FullView {
  /** The state of the link, as text of its own. */
  readonly report: string;
  readonly now: number;
  /** When the app was seen alive for the last time; null when nobody has written that down. */
  readonly lastAlive: number | null;
  readonly screen: {
    readonly route: string;
    readonly openModals: readonly string[];
    readonly keyboardVisible: boolean;
    readonly lastTouchAgoMs: number | null;
  };
  /** How often the screen was drawn at the last beat; below 0 before the first. */
  readonly renders: number;
  /** Since the app was started. */
  readonly traffic: Counted;
  readonly recording: TrafficRecording | null;
  /** Both newest first. */
  readonly attempts: readonly RecentLinkAttempt[];
  readonly requests: readonly RequestMetric[];
}

const timeOf = (at: number) => new Date(at).toISOString().slice(11, 19);
const countedText = ({ bytesDown, countDown, bytesUp, countUp }: Counted) =>
  `↓${formatBytes(bytesDown)}×${countDown} ↑${formatBytes(bytesUp)}×${countUp}`;

function aliveLine(lastAlive: number | null, now: number): string {
  if (lastAlive === null) return '最后活动: 上次运行没有留下记录（首次运行或记录已清除）';
  const seconds = Math.round((now - lastAlive) / 1000);
  return `最后活动: ${new Date(lastAlive).toISOString()}（${seconds}s 前；后台停留也会形成间隔，不能单凭间隔判断卡死）`;
}

function recordingLines(recording: TrafficRecording | null): readonly string[] {
  if (recording === null) return ['最近录制: 无(诊断页「流量监控」区可开始录制)'];
  const { id, totals, pauses } = recording;
  const paused = pauses.length > 0 ? `,后台暂停${pauses.length}段` : '';
  return [
    `最近录制 ${id}: ${countedText(totals)}(${Math.round(totals.durationMs / 1000)}s${paused})`,
    '—— 最近录制全文(JSON) ——',
    JSON.stringify(recording),
  ];
}

function requestLine({ at, path, ms, bytes, status, routes, fallback, error }: RequestMetric): string {
  return [
    `${timeOf(at)} ${path} ${Math.round(ms)}ms ${bytes} ${status ?? ''}`,
    routes.length > 0 ? ` via:${routes.join('→')}` : '',
    fallback === undefined ? '' : ` fallback:${fallback}`,
    error === null ? '' : ` err:${error}`,
  ].join('');
}

export function buildFullDiagnostics(view: FullView): string {
  const { report, now, lastAlive, screen, renders, traffic, recording, attempts, requests } = view;
  const touch = screen.lastTouchAgoMs === null ? '无记录' : `${Math.round(screen.lastTouchAgoMs / 1000)}s 前`;
  return [
    report,
    '—— 冻结取证 ——',
    aliveLine(lastAlive, now),
    '—— UI 快照 ——',
    `路由: ${screen.route} | 弹层: ${screen.openModals.join(',') || '无'} | 键盘: ${screen.keyboardVisible ? '弹出' : '收'}`,
    `最后触摸: ${touch} | 渲染活性(最近一拍): ${renders >= 0 ? `${renders} 次` : '未采样'}`,
    '—— 流量监控(自本进程启动) ——',
    `全局: ${countedText(traffic)}`,
    ...recordingLines(recording),
    `—— 连接尝试(近 ${attempts.length},新→旧) ——`,
    ...attempts.map(({ ts, attempt_id: id, trigger, result }) => `${timeOf(ts)} ${id} ${trigger} ${result}`),
    '—— 请求计量环(近 60,新→旧) ——',
    ...requests.map(requestLine),
  ].join('\n');
}
