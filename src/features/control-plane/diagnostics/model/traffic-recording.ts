// What travelled between two moments, as it is kept and as text for people.
import type { PayloadSample, SurfaceRequest, TrafficAccumulator, TrafficMatrix, TrafficSecond } from './traffic-accumulator';

/** A stay in the background; without an end when the recording stopped there. */
export interface RecordingPause {
  readonly from: number;
  to?: number;
}

export interface TrafficRecording {
  readonly version: 1;
  readonly id: string;
  readonly startedAt: number;
  readonly endedAt: number;
  readonly pauses: readonly RecordingPause[];
  readonly matrix: TrafficMatrix;
  readonly timeline: readonly TrafficSecond[];
  readonly samples: readonly PayloadSample[];
  readonly requests: readonly SurfaceRequest[];
  readonly totals: {
    readonly bytesUp: number;
    readonly bytesDown: number;
    readonly countUp: number;
    readonly countDown: number;
    /** Pauses included. */
    readonly durationMs: number;
  };
}

export function buildRecording(
  id: string,
  startedAt: number,
  endedAt: number,
  pauses: readonly RecordingPause[],
  traffic: TrafficAccumulator,
): TrafficRecording {
  const { totalUp, totalDown, countUp, countDown } = traffic;
  return {
    version: 1,
    id,
    startedAt,
    endedAt,
    pauses,
    matrix: traffic.matrixView(),
    timeline: traffic.timelineView(),
    samples: traffic.samplesView(),
    requests: traffic.requestsView(),
    totals: { bytesUp: totalUp, bytesDown: totalDown, countUp, countDown, durationMs: Math.max(0, endedAt - startedAt) },
  };
}

export function formatBytes(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes < 0) return '0B';
  if (bytes < 1024) return `${Math.round(bytes)}B`;
  return bytes < 1_048_576 ? `${(bytes / 1024).toFixed(1)}KB` : `${(bytes / 1_048_576).toFixed(2)}MB`;
}

const averageKiBPerSecond = (bytes: number, durationMs: number) => (durationMs > 0 ? bytes / 1024 / (durationMs / 1000) : 0);

const SHOWN_CELLS = 20;
const SHOWN_SAMPLES = 10;
const SHOWN_HEAD = 80;

/** The largest parts first, and the whole recording as JSON at the end. */
export function buildReportText(recording: TrafficRecording): string {
  const { id, startedAt, endedAt, pauses, matrix, samples, totals } = recording;
  const paused = pauses.length > 0 ? `,后台暂停 ${pauses.length} 段` : '';
  const time = `${new Date(startedAt).toLocaleString()} → ${new Date(endedAt).toLocaleTimeString()}`;
  const rate = averageKiBPerSecond(totals.bytesDown, totals.durationMs).toFixed(1);
  const cells = Object.entries(matrix)
    .flatMap(([surface, categories]) =>
      Object.entries(categories).map(([category, cell]) => ({ name: `${surface} / ${category}`, ...cell })),
    )
    .sort((a, b) => b.bytesDown - a.bytesDown)
    .slice(0, SHOWN_CELLS);
  const share = (bytes: number) => Math.round((bytes / Math.max(1, totals.bytesDown)) * 100);
  return [
    `Orvo 流量录制 ${id}`,
    `时段 ${time}(${Math.round(totals.durationMs / 1000)}s${paused})`,
    `总量 ↓${formatBytes(totals.bytesDown)} ↑${formatBytes(totals.bytesUp)} | 次数 ↓${totals.countDown} ↑${totals.countUp} | 下行均速 ${rate}KiB/s`,
    '',
    '【来源面 × 类别 占比(下行字节)】',
    ...cells.map(({ name, bytesDown, countDown }) => `${name}: ${formatBytes(bytesDown)}(${share(bytesDown)}%)×${countDown}`),
    ...(samples.length > 0 ? ['', '【大帧样本 Top】'] : []),
    ...samples
      .slice(0, SHOWN_SAMPLES)
      .map(
        ({ surface, category, bytes, head }) =>
          `${surface} / ${category} ${formatBytes(bytes)}: ${head.replace(/\s+/g, ' ').slice(0, SHOWN_HEAD)}`,
      ),
    '',
    '【JSON】',
    JSON.stringify(recording),
  ].join('\n');
}
