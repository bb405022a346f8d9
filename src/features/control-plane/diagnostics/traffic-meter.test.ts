import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createMemoryAppState } from '../../../platform/app-state/memory';
import { createMemoryFiles } from '../../../platform/files/memory';
import type { TrafficSample } from '../clients/request-metering';
import { TrafficAccumulator } from './model/traffic-accumulator';
import { buildReportText, formatBytes } from './model/traffic-recording';
import { createSseMeter } from './sse-meter';
import { createTrafficMeter } from './traffic-meter';

function open() {
  const clock = createManualClock(Date.UTC(2024, 4, 1, 12, 34, 56));
  const appState = createMemoryAppState();
  const told: unknown[] = [];
  const meter = createTrafficMeter({ clock, appState, files: createMemoryFiles(), noteLinkTraffic: (...entry) => told.push(entry) });
  return { clock, appState, meter, told };
}
const reply: TrafficSample = { transport: 'lan', dir: 'down', category: 'rest.messages', bytes: 3000, sampleHead: '{ "a":\n 1 }' };

it('records by screen from a start to a stop, with the time in the background', async () => {
  const { clock, appState, meter, told } = open();
  meter.recordTraffic(reply);
  const id = meter.startTrafficRecording();
  meter.setSurface('session');
  meter.recordTraffic(reply);
  meter.recordTraffic({ ...reply, dir: 'up', bytes: 1000 });
  await clock.advance(2000);
  expect(meter.startTrafficRecording()).toBe(id);
  appState.set('inactive');
  appState.set('background');
  createSseMeter(meter).meterSseFrame('{"type":"message.delta"}', 'tunnel', 'message.delta', 24);
  await clock.advance(2000);
  appState.set('active');
  meter.recordTraffic({ ...reply, bytes: Number.NaN });
  expect(meter.getLiveRate()).toEqual({ bytesUp: 0, bytesDown: 0, bySurface: {} });
  appState.set('background');

  const recording = await meter.stopTrafficRecording();
  expect(recording).toMatchObject({
    id: '2024-05-01T12-34-56',
    pauses: [{ from: clock.wall() - 2000, to: clock.wall() }, { from: clock.wall() }],
    matrix: {
      session: { 'rest.messages': { bytesUp: 1000, bytesDown: 3000, byTransport: { lan: { bytes: 4000, count: 2 } } } },
      background: { 'sse.delta': { bytesDown: 24, countDown: 1 } },
    },
    totals: { bytesUp: 1000, bytesDown: 3024, durationMs: 4000 },
  });
  expect(told).toHaveLength(5);
  expect(meter.getGlobalTotals()).toMatchObject({ bytesDown: 6024, countDown: 3 });
  expect(meter.loadTrafficRecording(id)).toEqual(recording);
  const lines = recording === null ? [] : buildReportText(recording).split('\n');
  expect(lines.slice(2, -2)).toEqual([
    '总量 ↓3.0KB ↑1000B | 次数 ↓2 ↑1 | 下行均速 0.7KiB/s',
    '',
    '【来源面 × 类别 占比(下行字节)】',
    'session / rest.messages: 2.9KB(99%)×1',
    'background / sse.delta: 24B(1%)×1',
    '',
    '【大帧样本 Top】',
    'session / rest.messages 2.9KB: { "a": 1 }',
    '',
  ]);
});

it('keeps the newest five recordings', async () => {
  const { clock, meter } = open();
  const ids: string[] = [];
  for (let number = 0; number < 6; number++) {
    ids.unshift(meter.startTrafficRecording());
    await meter.stopTrafficRecording();
    await clock.advance(1000);
  }
  expect(meter.listTrafficRecordings()).toEqual(ids.slice(0, 5));
  expect([meter.loadTrafficRecording(ids[5] ?? ''), meter.trafficRecordingUri(ids[5] ?? '')]).toEqual([null, null]);
});

it('stays small, whatever travels', () => {
  const traffic = new TrafficAccumulator();
  const record = (at: number, bytes: number) => {
    traffic.record({ ...reply, bytes }, '__proto__', at);
  };
  for (let second = 0; second <= 7200; second++) record(second * 1000, 2047 + (second % 4));
  record(0, 3000);
  for (let number = 0; number <= 2048; number++)
    traffic.recordRequest({
      at: number,
      path: '/x',
      trigger: 't',
      transport: 'lan',
      payloadBytes: -1,
      durationMs: 1,
      status: 200,
      surface: 's',
    });
  const seconds = traffic.timelineView();
  expect([seconds.length, seconds[0]?.t, seconds.at(-1)?.t]).toEqual([7200, 2000, 0]);
  expect(traffic.samplesView().map(({ bytes }) => bytes)).toEqual([3000, 2050, 2050]);
  expect(traffic.requestsView()).toHaveLength(2048);
  expect(traffic.requestsView()[0]).toMatchObject({ at: 1, payloadBytes: 0 });
  expect(Object.keys(traffic.matrixView())).toEqual(['__proto__']);
});

it('writes bytes for people', () => {
  expect([1023, 1536, 1_048_576, -1].map(formatBytes)).toEqual(['1023B', '1.5KB', '1.00MB', '0B']);
});
