import { describe, expect, it } from 'vitest';
import { HOUR, wait } from '../../../../lib/clock';
import { createManualClock, type ManualClock } from '../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../lib/random';
import { parseLinkBatch } from '../../../../shared/link-telemetry/link-batch';
import type { LinkRecord } from '../../../../shared/link-telemetry/link-record';
import { createMemoryAppState } from '../../../platform/app-state/memory';
import type { FileEntries } from '../../../platform/files/file-tree';
import { createMemoryFiles } from '../../../platform/files/memory';
import { createMemoryHttp, type MemoryReply } from '../../../platform/http/memory';
import { createStorageProcess } from '../../../platform/storage-faults';
import { createLinkTelemetryHost } from './link-telemetry-host';
import { createLinkIds } from './model/link-ids';

const ann = (computer: string) => JSON.stringify(['204811', 'production', 'https://account.test', computer]);
const queueFile = 'file:///documents/link-telemetry.json';

interface Phone {
  readonly clock?: ManualClock;
  readonly entries?: FileEntries;
  readonly answer?: () => MemoryReply | Promise<MemoryReply>;
  readonly process?: ReturnType<typeof createStorageProcess>;
}

/** A phone in front of a link service that answers as told. Another one may follow on the same files. */
async function open({ clock = createManualClock(), entries = new Map(), answer = () => ({}), process }: Phone = {}) {
  const appState = createMemoryAppState();
  const files = createMemoryFiles(entries, process);
  const posts: { readonly at: number; readonly records: readonly LinkRecord[] }[] = [];
  const http = createMemoryHttp(({ method, url, body, headers }) => {
    expect([method, url, headers?.['Authorization']]).toEqual(['POST', 'https://account.test/link/v1/telemetry', 'Bearer access']);
    posts.push({ at: clock.wall(), records: parseLinkBatch(JSON.parse(String(body))).records });
    return answer();
  });
  const host = createLinkTelemetryHost({
    clock,
    http,
    files,
    appState,
    newLinkId: createLinkIds(clock, createSeededRandom(1)),
    phone: { app_ver: '1.0.0+test', platform: 'android', os_major: '15' },
  });
  const world = { owner: ann('studio'), changed: () => undefined as void };
  const end = host.startLinkTelemetry({
    credentials: () => ({ baseUrl: 'https://account.test/', token: 'access' }),
    deviceId: () => Promise.resolve('mob_1'),
    owner: () => world.owner,
    subscribeOwner(changed) {
      world.changed = changed;
      return () => undefined;
    },
    path: () => ({ mode: 'tunnel', rtcRoute: 'unknown' }),
  });
  await clock.settle();
  return {
    clock,
    entries,
    appState,
    host,
    posts,
    end,
    /** Each attempt ends the one before it, which is then reported. */
    async connect(times: number) {
      for (let time = 0; time < times; time++) {
        host.beginLinkAttempt('连接设备', clock.wall());
        await clock.settle();
      }
    },
    become(owner: string) {
      world.owner = owner;
      world.changed();
    },
    kept: () => JSON.parse(files.readText(queueFile)) as Record<string, unknown>,
    keep(queue: object) {
      files.writeText(queueFile, JSON.stringify(queue));
    },
  };
}

it('makes one report of a cold start, whoever it brings back', async () => {
  const { clock, host, posts, become } = await open();
  become('');
  host.noteLinkNetwork({ type: 'wifi', vpn: 'no', ipv6: 'unknown' });
  host.beginLinkAttempt('本地数据准备', clock.wall() - 200);
  await clock.advance(100);
  become(ann(''));
  become(ann('studio'));
  host.markLinkSeg('local_visible');
  host.beginLinkAttempt('连接设备', clock.wall());
  const endRoute = host.startLinkRoute('lan');
  await clock.advance(50);
  endRoute('fail', 'pc_unavailable');
  host.markLinkSeg('first_rpc');
  await clock.advance(50);
  host.markLinkFrame('unknown');
  host.markLinkSeg('first_user_op');
  host.noteLinkTraffic('dc', 'down', 'rest.messages', 1000);
  host.noteLinkTraffic('lan', 'up', 'REST/x', 500);
  host.noteLinkTraffic('lan', 'up', 'rest_x', 500);
  await clock.advance(HOUR);
  expect(posts.map(({ records }) => records)).toMatchObject([
    [
      {
        kind: 'attempt',
        app_ver: '1.0.0+test',
        trigger: 'cold',
        net: { type: 'wifi' },
        routes: [
          { route: 'lan', result: 'fail', code: 'pc_unavailable', ms: 50 },
          { route: 'tunnel', result: 'ok', ms: 350 },
        ],
        selected: { route: 'tunnel' },
        seg: { local_visible: 300, first_rpc: 350, first_frame: 400, total: 400 },
        result: 'ok',
      },
    ],
  ]);
  host.noteLinkTraffic('lan', 'up', 'x', 1);
  await clock.advance(60_000);
  expect(posts[1]?.records).toMatchObject([
    {
      kind: 'traffic',
      window_ms: HOUR - 200,
      rows: [
        { route: 'unknown', category: 'rest.messages', dir: 'down', bytes: 1000, count: 1, peak_bps: 8000 },
        { route: 'lan', category: 'rest_x', dir: 'up', bytes: 1000, count: 2, peak_bps: 8000 },
      ],
    },
  ]);
});

describe('what waits', () => {
  it('is sent at once from 20 reports on, after a minute when there are fewer, and soon after a return', async () => {
    const { clock, appState, posts, connect } = await open();
    const sizes = () => posts.splice(0).map(({ records }) => records.length);
    await connect(20);
    await clock.advance(59_999);
    expect(sizes()).toEqual([]);
    await connect(1);
    expect(sizes()).toEqual([20]);
    await connect(1);
    appState.set('background');
    appState.set('active');
    await clock.advance(5000);
    expect(sizes()).toEqual([2]);
  });

  it('follows later when it came while others were on their way', async () => {
    const clock = createManualClock();
    const { posts, connect } = await open({ clock, answer: () => wait(clock, 5000).then(() => ({})) });
    await connect(20);
    await clock.advance(59_999);
    await connect(2);
    await clock.advance(60_001);
    expect(posts.map(({ records }) => records.length)).toEqual([20, 1]);
  });

  const day = 24 * HOUR;
  const beforeMidnight = Date.UTC(2027, 0, 1, 15, 58, 59);
  it.each<[what: string, reply: MemoryReply | 'silence', pauses: readonly number[]]>([
    ['fails', { status: 500 }, [30, 60, 120, 240, 480, 960, 1920, 3600, 3600]],
    ['does not answer', 'silence', [45, 75]],
    ['is not there', { status: 404 }, [day / 1000]],
    ['asks for two minutes', { status: 429, headers: { 'retry-after': '120' } }, [120]],
    ['asks for no time', { status: 429, headers: { 'retry-after': '0' } }, [1]],
    ['names a far date', { status: 429, headers: { 'retry-after': new Date(beforeMidnight + 9 * day).toUTCString() } }, [day / 1000]],
    ['has had enough for its day', { status: 429 }, [1, day / 1000]],
  ])('waits for a service that %s', async (_what, reply, pauses) => {
    const answer = () => (reply === 'silence' ? new Promise<never>(() => undefined) : reply);
    const first = await open({ clock: createManualClock(beforeMidnight), answer });
    await first.connect(2);
    await first.clock.advance(60_000);
    await first.clock.advance(pauses.reduce((sum, pause) => sum + pause, 0) * 1000);
    const times = first.posts.map(({ at }) => at);
    expect(times.slice(1).map((at, index) => (at - (times[index] ?? 0)) / 1000)).toEqual(pauses);
  });

  it('waits out a pause after a restart too', async () => {
    const first = await open({ answer: () => ({ status: 404 }) });
    await first.connect(20);
    await first.connect(1);
    first.end();
    const { clock, entries } = first;
    const second = await open({ clock, entries });
    second.appState.set('background');
    second.appState.set('active');
    await clock.advance(day - 1);
    expect([first.posts.length, second.posts.length]).toEqual([1, 0]);
    await clock.advance(1);
    expect(second.posts).toHaveLength(1);
  });

  it('goes when the service refuses it', async () => {
    const { clock, posts, connect, kept } = await open({ answer: () => ({ status: 400 }) });
    await connect(2);
    await clock.advance(60_000);
    await connect(1);
    const refused = posts[0]?.records[0]?.event_id;
    expect(kept()).toMatchObject({ records: [{ kind: 'attempt' }], poison: [[refused, clock.wall() + day]] });
  });

  it('is no more than a thousand reports', async () => {
    const { clock, entries, connect, kept, keep } = await open();
    await connect(2);
    const [record] = kept()['records'] as readonly LinkRecord[];
    const records = Array.from({ length: 1002 }, (_, number) => ({ ...record, event_id: `report-${number}` }));
    const plain = Object.fromEntries(records.map(({ event_id: id }) => [id, ann('studio')]));
    keep({ ...kept(), records: [...records, { ...record, end: 'tv' }], owners: plain });
    const next = await open({ clock, entries, answer: () => ({ status: 500 }) });
    await next.connect(2);
    const { records: left, owners, dropped } = next.kept();
    expect([(left as readonly LinkRecord[]).slice(0, 1), dropped]).toMatchObject([[{ event_id: 'report-3' }], 1]);
    expect(left).toHaveLength(1000);
    expect((owners as Readonly<Record<string, string>>)['report-3']).toMatch(/^o1:[0-9a-f]{64}$/);
  });

  it('is sent for nobody but the one whom it is about', async () => {
    const { clock, posts, connect, become } = await open();
    await connect(2);
    become('');
    await connect(2);
    await clock.advance(HOUR);
    expect(posts).toEqual([]);
    become(ann('studio'));
    await connect(2);
    await clock.advance(60_000);
    expect(posts.splice(0).map(({ records }) => records.length)).toEqual([2]);
    await connect(1);
    become(ann('attic'));
    await connect(2);
    await clock.advance(60_000);
    expect(posts.map(({ records }) => records.length)).toEqual([1]);
  });
});

it('stays off once it is switched off, whenever the app ends', async () => {
  const { host, connect, entries, kept, clock } = await open();
  await connect(3);
  host.setLinkTelemetryEnabled(false);
  await connect(3);
  expect(kept()).toMatchObject({ enabled: false, records: [], owners: {} });
  expect(host.recentLinkAttempts()).toHaveLength(4);
  for (const number of [1, 2, 3]) {
    const process = createStorageProcess((call) => (call.kind === 'change' && call.number === number + 2 ? 'end-half' : undefined));
    const next = await open({ clock, entries, process });
    expect(next.host.isLinkTelemetryEnabled()).toBe(false);
    next.host.setLinkTelemetryEnabled(false);
    next.host.setLinkTelemetryEnabled(false);
  }
  expect((await open({ clock, entries })).host.isLinkTelemetryEnabled()).toBe(false);
});

it.each<[text: string, label: string | undefined]>([
  ['Resume 5G/30s', 'resume5g30s'],
  ['204811', undefined],
  ['481', undefined],
  ['run of 204811!', undefined],
  ['run12048113', 'run12048113'],
  ['ann@home', undefined],
  ['see /home/ann', undefined],
  ['12:30:45', undefined],
])('labels reports with %j as %j', async (text, label) => {
  const { host } = await open();
  expect([host.setLinkScenario(text), host.linkScenario()]).toEqual([label, label]);
});

it('reports nothing once that was chosen on another page of the same browser, also while reports are on their way', async () => {
  for (const isOnWay of [false, true]) {
    const clock = createManualClock();
    const entries: FileEntries = new Map();
    const switchOff = () => {
      there.host.setLinkTelemetryEnabled(false);
      return {};
    };
    const here = await open({ clock, entries, answer: switchOff });
    await here.connect(2);
    const there = await open({ clock, entries });
    if (!isOnWay) switchOff();
    await here.connect(2);
    await clock.advance(HOUR);
    expect([here.posts.length, here.kept()['enabled']]).toEqual([isOnWay ? 1 : 0, false]);
  }
});
