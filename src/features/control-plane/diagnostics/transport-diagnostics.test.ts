import { expect, it } from 'vitest';
import { openCore } from '../../../../tests/core';
import { buildFullDiagnostics } from './model/full-report';
import { projectTransportDiagnosticNumbers } from './model/report-numbers';
import { createTransportDiagnostics, type TransportDiagnostics } from './transport-diagnostics';

async function open() {
  const answers: (number | 'fails')[] = [];
  let transport: TransportDiagnostics | undefined;
  const ledger = { events: undefined as object | undefined };
  const { core, clock, read, saved } = openCore({
    build(given) {
      const ask = {
        link: { episode: () => ({ key: '', attempts: 2, hasGivenUp: false }) },
        ledger: { cursor: () => ({ consumer: { diagnostics: () => ledger.events } }) },
        readiness: { attempt: () => ({ id: 3, reason: '回前台', startedAt: 100, rpcAt: 140, streamAt: 0 }) },
        computer: {
          async read() {
            const answer = answers.shift() ?? 0;
            await new Promise<void>((resolve) => given.clock.schedule(resolve, answer === 'fails' ? 0 : answer));
            if (answer === 'fails') throw new Error('no');
          },
        },
      };
      transport = createTransportDiagnostics(given, ask as never);
    },
  });
  if (transport === undefined) throw new Error('not built');
  await core.submit([core.domains.connection.lifecycle('connected')]);
  const newest = () => core.deps.transportLog.getTransportEvents()[0];
  return { core, clock, read, saved, transport, answers, newest, ledger };
}

it('counts the roads on from what was saved, and notes what becomes of the connection', async () => {
  const { core, clock, read, transport, newest } = await open();
  const { storage } = core.deps;
  await storage.saveTransportStats({ lanTry: 0, lanOk: 0, rtcTry: 0, rtcOk: 0, tunnelTry: 5, tunnelOk: 4 });
  await storage.saveLastAlive(clock.wall() - 600_000);
  await transport.bump('tunnelTry');
  await transport.hydrate();
  expect(newest()).toMatchObject({ kind: 'probe', ok: null, detail: expect.stringContaining('10 分钟') as string });
  await transport.bump('tunnelOk');
  await clock.settle();
  expect([read().transportStats.tunnelTry, await storage.loadTransportStats()]).toMatchObject([6, { tunnelTry: 6, tunnelOk: 5 }]);

  const { connection, ui } = core.domains;
  await core.submit([connection.failed(), ui.notice('recovery', '连不上')]);
  expect(newest()).toMatchObject({ kind: 'conn', ok: false, detail: '连接态 connected → error：连不上' });
});

it('measures five round trips, and can be asked again when the connection was another meanwhile', async () => {
  const { core, clock, read, transport, answers, newest } = await open();
  answers.push(40, 42, 'fails', 41, 43);
  void transport.probeLatency();
  void transport.probeLatency();
  await clock.advance(1000);
  expect(read().latencyProbe).toMatchObject({ probing: false, via: 'tunnel', rtts: [40, 42, -1, 41, 43] });
  expect(newest()).toMatchObject({ ok: null, detail: 'RTT ×5 via tunnel: 40ms / 42ms / ✗ / 41ms / 43ms · avg 42ms' });

  answers.push(10, 5000);
  void transport.probeLatency();
  await clock.advance(100);
  core.calls.readEpochs.rotate().release();
  await clock.advance(5000);
  expect([read().latencyProbe?.probing, answers.length]).toEqual([false, 0]);
});

it('tells the state of the link in lines that programs find by their place', async () => {
  const { transport, clock, ledger } = await open();
  const lines = transport.buildTransportDiagnostics().split('\n');
  expect(lines.slice(0, 9)).toEqual([
    '构建: dev-local',
    `—— 状态快照（${new Date(clock.wall()).toISOString()}）——`,
    '方式: tunnel | 连接: connected | 实时流: offline | 偏好: webrtc',
    '数据校订: idle',
    '恢复周期: attempts=2 exhausted=false',
    '网络: unknown | DC 回包龄: 无 DC | 节流档: performance | 环境: production',
    'PC: - | 票: 无',
    '恢复: #3 回前台 RPC=40ms SSE=-ms',
    '计数: 局域网 0/0 · P2P 0/0 · 邮局 0/0',
  ]);
  expect(lines.slice(9, 12)).toEqual(['—— 最近延迟样本 ——', '（未测过）', '—— 事件环（新→旧）——']);

  const capturedAt = new Date(clock.wall()).toISOString();
  const recovery = { attempts: 2, exhausted: false };
  expect(projectTransportDiagnosticNumbers(lines.join('\n'))).toEqual({ capturedAt, recovery, events: null });
  const generations = { boot: 'b', connectionGeneration: 1, resyncGeneration: 0, isolatedReceipts: [] };
  ledger.events = { committedCursor: 7, advertisedHead: 9, pending: 2, degraded: true, unknownSinks: ['a.b', 'c', 'c'], ...generations };
  const report = transport.buildTransportDiagnostics();
  const events = { cursor: 7, head: 9, pending: 2, degraded: true, unknownSinkCount: 2 };
  expect(projectTransportDiagnosticNumbers(report.replaceAll('\n', '\r\n'))).toEqual({ capturedAt, recovery, events });
  expect(projectTransportDiagnosticNumbers(report.replace('attempts=2', 'attempts=99999999999999999'))).toEqual({
    capturedAt,
    recovery: null,
    events,
  });
  expect(projectTransportDiagnosticNumbers(report.replace(/（.*T/, '（2027-02-30T'))).toEqual({
    capturedAt: null,
    recovery: null,
    events: null,
  });
  expect(projectTransportDiagnosticNumbers(report.replace('unknown=a.b', 'unknown=a b')).events).toBeNull();
});

it('hands everything over as one text, also when nothing has happened yet', async () => {
  const { core, transport, clock } = await open();
  const sections = async () =>
    buildFullDiagnostics(await transport.gatherDiagnostics())
      .split('\n')
      .slice(12);
  expect(await sections()).toMatchObject([
    '—— 冻结取证 ——',
    expect.stringContaining('没有留下记录'),
    '—— UI 快照 ——',
    '路由: (未知) | 弹层: 无 | 键盘: 收',
    '最后触摸: 无记录 | 渲染活性(最近一拍): 未采样',
    '—— 流量监控(自本进程启动) ——',
    '全局: ↓0B×0 ↑0B×0',
    '最近录制: 无(诊断页「流量监控」区可开始录制)',
    '—— 连接尝试(近 0,新→旧) ——',
    '—— 请求计量环(近 60,新→旧) ——',
  ]);
  const { traffic } = core.deps.diagnostics;
  traffic.startTrafficRecording();
  traffic.recordTraffic({ transport: 'lan', dir: 'down', category: 'sse.delta', bytes: 2048 });
  await clock.advance(3000);
  await traffic.stopTrafficRecording();
  core.calls.transports.recordMetric({ at: 0, path: '/a', ms: 12, bytes: 5, status: 500, error: 'no', routes: ['dc', 'lan'] }, '/a');
  const lines = await sections();
  expect([lines[7]?.endsWith(': ↓2.0KB×1 ↑0B×0(3s)'), lines.at(-1)]).toEqual([true, '00:00:00 /a 12ms 5 500 via:dc→lan err:no']);
});
