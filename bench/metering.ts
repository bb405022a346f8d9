// What it costs to count everything that travels, and to keep a thousand reports of the link.
import { Buffer } from 'node:buffer';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { createManualClock } from '../lib/manual-clock';
import { utf8ByteLength } from '../lib/utf8';
import type { AttemptRecord } from '../shared/link-telemetry/link-record';
import { createLinkQueue } from '../src/features/control-plane/diagnostics/link-queue';
import { createMemoryRuntime } from '../tests/memory-runtime';
import { median, type Benchmark } from './benchmark';

const frameOf = (length: number) => JSON.stringify({ type: 'message.delta', sessionId: 's1', text: '会话已同步 ok '.repeat(length / 11) });

const attempt = (number: number): AttemptRecord => ({
  kind: 'attempt',
  event_id: `report-${number}`,
  end: 'phone',
  ts: 1_800_000_000_000 + number,
  app_ver: '1.0.0+production-0123456.05-01.10.30',
  platform: 'android',
  os_major: '15',
  device_hash: '0123456789abcdef',
  scenario: 'resume-5g',
  attempt_id: `attempt-${number}`,
  ice_id: `ice-${number}`,
  trigger: 'resume',
  away_ms: 120_000,
  net: { type: 'cellular', cell_gen: '5g', vpn: 'no', ipv6: 'yes' },
  routes: (['lan', 'direct', 'relay', 'tunnel'] as const).map((route) => ({ route, result: 'fail', code: 'ice_failed', ms: 1234 })),
  selected: { route: 'relay', local: 'relay', remote: 'srflx', proto: 'udp', family: 'v4', relay_proto: 'tcp' },
  cands: { local: { host: 3, srflx: 2, relay: 1 }, remote: { host: 4, srflx: 1, prflx: 1 } },
  seg: {
    lan_probe: 40,
    ticket: 90,
    turn_cred: 120,
    signal_rtt: 300,
    ice: 800,
    dc_open: 900,
    first_rpc: 1000,
    first_frame: 1100,
    total: 1100,
  },
  result: 'ok',
  bootstrap_count: 2,
});

function settledHeap(): number {
  setFlagsFromString('--expose_gc');
  (runInNewContext('gc') as () => void)();
  return process.memoryUsage().heapUsed;
}

export const benchmark: Benchmark = {
  about: 'counting 100,000 small frames and 200 large ones, and keeping 1000 reports of the link',
  async run({ size, report }) {
    const clock = createManualClock();
    const { sse, telemetry } = createMemoryRuntime(undefined, {}, { clock }).deps.diagnostics;
    telemetry.startLinkTelemetry({
      credentials: () => null,
      deviceId: () => Promise.resolve('mob_1'),
      owner: () => JSON.stringify(['204811', 'production', 'https://account.test', 'pc-studio']),
      subscribeOwner: () => () => undefined,
      path: () => null,
    });
    const count = (frames: number, frame: string, msApart: number) => {
      const bytes = utf8ByteLength(frame);
      for (let number = 0; number < frames; number++) {
        clock.jumpWall(msApart);
        sse.meterSseFrame(frame, 'lan', 'message.delta', bytes);
      }
    };
    const small = frameOf(200);
    const frames = size(100_000, 100);
    // So far apart that what is kept for each second reaches its limit.
    count(frames, small, 500);
    const before = settledHeap();
    count(frames, small, 500);
    report({ figure: 'KiB of heap more after as many frames again', ours: Math.max(0, settledHeap() - before) / 1024, goal: 256 });

    for (const [title, frame, times, goal] of [
      ['a small frame', small, frames, 3],
      // However long it is: whoever has read it knows its length.
      ['a frame of 256 KB', frameOf(180_000), size(200, 2), 0.05],
    ] as const) {
      const perFrame = async (run: () => unknown) => ((await median(size(7, 1), run)) / times) * 1000;
      const peer = await perFrame(() => {
        for (let number = 0; number < times; number++) JSON.parse(frame);
      });
      const ours = await perFrame(() => {
        count(times, frame, 10);
      });
      report({ figure: `microseconds to count ${title}, beside reading it`, ours, peer, goal });
    }

    const records = Array.from({ length: size(1000, 10) }, (_, number) => attempt(number));
    let kept = '';
    const file = {
      load: () => kept,
      save(text: string) {
        kept = Buffer.from(text).toString();
      },
    };
    const open = () => createLinkQueue(file, () => false);
    const queue = open();
    for (const record of records) queue.add(record, '');
    if (open().length !== records.length) throw new Error('reports were lost');
    const reading = await median(size(21, 1), () => JSON.parse(kept) as unknown);
    const writing = await median(size(21, 1), () => Buffer.from(JSON.stringify(records)).toString());
    report({
      figure: 'milliseconds to load and check the reports, beside parsing',
      ours: await median(size(21, 1), () => open().length),
      peer: reading,
      goal: 4,
    });
    report({
      figure: 'milliseconds to save one more, beside writing all as JSON',
      ours: await median(size(21, 1), () => {
        queue.add(attempt(0), '');
      }),
      peer: writing,
      goal: 2,
    });
  },
};
