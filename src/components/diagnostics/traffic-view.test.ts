import { expect, it } from 'vitest';
import { createManualClock } from '../../../lib/manual-clock';
import { TrafficAccumulator } from '../../features/control-plane/diagnostics/model/traffic-accumulator';
import { buildRecording } from '../../features/control-plane/diagnostics/model/traffic-recording';
import { probeLines, formatXray } from './live-words';
import { cellText, egressText, heatMapOf, minutesOf, surfaceLabel } from './traffic-view';

const started = createManualClock().wall();
const traffic = new TrafficAccumulator();
const receive = (surface: string, category: string, bytes: number, minute = 0) => {
  traffic.record({ transport: 'lan', dir: 'down', category, bytes }, surface, started + minute * 60_000);
};
receive('home', 'sse.delta', 100);
receive('constructor', 'sse.delta', 900, 1);
receive('constructor', 'rest.messages', 10_000, 5);
receive('home', 'rest.health', 0, 5);
const recording = buildRecording('r', started, started + 360_000, [], traffic);

it('puts the largest first in both directions, pales with the logarithm, and leaves what is empty blank', () => {
  const { categories, rows } = heatMapOf(recording.matrix);
  expect(categories).toEqual(['rest.messages', 'sse.delta', 'rest.health']);
  expect(rows.map(({ surface, cells }) => [surface, ...cells.map(({ strength }) => Number(strength.toFixed(2)))])).toEqual([
    ['constructor', 1, 0.74, 0],
    ['home', 0, 0.5, 0],
  ]);
  expect(rows[1]?.cells.map(({ cell }) => cell && cellText(cell))).toEqual([
    undefined,
    '↓100B×1  ↑0B×0\nlan: 100B×1',
    '↓0B×1  ↑0B×0\nlan: 0B×1',
  ]);
  expect(heatMapOf({})).toEqual({ categories: [], rows: [] });
});

it('has a bar for each minute with traffic, and none between', () => {
  expect(minutesOf({ ...recording, startedAt: started + 1 })).toEqual([1000, 10_000]);
  expect(minutesOf(recording)).toEqual([100, 900, 10_000]);
});

it('names mini apps by their id and page', () => {
  const names = ['app:stock:list:more', 'app:stock', 'home', 'constructor'].map(surfaceLabel);
  expect(names).toEqual(['App stock/list', 'App stock', '会话列表', 'constructor']);
});

it('lays what the computer has sent beside what arrived, the eight largest kinds', () => {
  const byType = Object.fromEntries(Array.from({ length: 12 }, (_, place) => [`sse.${place}`, { bytes: place, frames: 1 }]));
  const reply = { totalBytes: 2000, totalFrames: 3, since: 5, byType: { ...byType, 'sse.delta': { bytes: 2000, frames: 3 } } };
  const lines = egressText(reply, recording.matrix, String).split('\n');
  expect([lines.length, ...lines.slice(0, 2)]).toEqual([10, 'PC 出口 2.0KB×3(自 5)', 'sse.delta: PC 发 2.0KB×3 · 手机收 1000B(50%)']);
  expect(egressText('nothing', {}, String).split('\n')[1]).toBe('无 SSE 帧');
});

it('grades a latency test by what succeeded', () => {
  const lines = (...rtts: number[]) => probeLines({ probing: false, at: 0, via: 'webrtc', rtts });
  expect(lines(120, -1, 80, 100, 90)).toEqual([
    '样本(via P2P 通道): 120ms / ✗ / 80ms / 100ms / 90ms',
    '均值 98ms · 最快 80ms · 最慢 120ms（良好）',
  ]);
  expect([300, 120, 301].map((ms) => lines(ms)[1]?.replace(/.*（/, '（'))).toEqual(['（一般）', '（良好）', '（高延迟链路）']);
  expect([lines(-1, -1)[1], lines()]).toEqual(['全部失败——链路不通', []]);
});

it('tells what has arrived on the data channel, but for its heartbeat', () => {
  const sseTypes = { 'heartbeat/other': 9, 'message.delta': 3, 'tool.progress': 1 };
  expect(formatXray({ envelopes: { response: 2 }, sseTypes })).toBe('响应×2 流块×0 | message.delta×3 tool.progress×1');
  expect([formatXray({ envelopes: {}, sseTypes: { 'heartbeat/other': 9 } }), formatXray(undefined)]).toEqual(['响应×0 流块×0', '无 DC']);
});
