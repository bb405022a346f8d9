import { expect, it } from 'vitest';
import { createManualClock, type ManualClock } from '../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../lib/random';
import { createLinkAttempts } from './link-attempts';
import { createLinkIds } from './model/link-ids';

type Attempts = ReturnType<typeof createLinkAttempts>;
type Calls = Attempts['calls'];

const sdp = (...candidates: readonly string[]) => ['v=0', ...candidates.map((line) => `a=candidate:1 1 ${line}`), ''].join('\r\n');
const host = 'UDP 1 192.168.0.2 5000 typ host';
const relay = 'udp 1 2001:db8::1 5000 typ relay raddr 0.0.0.0';

/** What is reported of an attempt that begins with the story, and of those that the story begins. */
async function tell(story: (calls: Calls, clock: ManualClock) => unknown) {
  const clock = createManualClock();
  const reports: object[] = [];
  const attempts = createLinkAttempts({
    clock,
    newLinkId: createLinkIds(clock, createSeededRandom(1)),
    owner: () => 'ann',
    network: () => ({ type: 'wifi', vpn: 'no', ipv6: 'unknown' }),
    path: () => ({ mode: 'webrtc', rtcRoute: 'direct' }),
    report: (ts, facts) => reports.push({ started: ts - clock.wall() + clock.monotonic(), ...facts }),
    wakeAfter: () => undefined,
  });
  attempts.calls.beginLinkAttempt('DC断开', clock.wall());
  await story(attempts.calls, clock);
  attempts.end('window');
  return { reports, channel: attempts.dataChannelRoute() };
}

it.each<[what: string, story: (calls: Calls, clock: ManualClock) => unknown, report: object, channel?: string]>([
  ['nothing happens to', () => undefined, { trigger: 'lost', result: 'unknown', seg: { total: 0 } }],
  [
    'the next one overtakes',
    (calls, clock) => {
      calls.noteLinkBannerShown();
      calls.beginLinkAttempt('手动恢复', clock.wall());
      calls.noteLinkBootstrap();
    },
    { result: 'abandoned', fail_code: 'superseded', banner_shown: true },
  ],
  [
    'finds no direct way but gets through',
    async (calls, clock) => {
      calls.startLinkRoute('lan')('fail', 'ticket');
      calls.markLinkSeg('first_rpc');
      calls.failLinkAttempt('direct_unavailable');
      await clock.advance(10);
      calls.markLinkFrame('unknown');
      calls.failLinkAttempt('request_timeout');
    },
    { result: 'ok', selected: { route: 'direct' }, seg: { first_rpc: 0, first_frame: 10, total: 10 } },
    'direct',
  ],
  [
    'finds no way at all',
    async (calls, clock) => {
      calls.startLinkRoute('lan')('fail', 'ticket');
      await clock.advance(10);
      calls.failLinkAttempt('direct_unavailable');
    },
    { result: 'fail', fail_code: 'ticket', seg: { total: 10 } },
  ],
  [
    'has a way that worked once',
    async (calls, clock) => {
      const end = calls.startLinkRoute('lan');
      await clock.advance(7.4);
      end('ok', 'ticket');
      calls.startLinkRoute('lan')('fail', 'other');
      calls.beginLinkAttempt('手动恢复', clock.wall());
      end('fail', 'other');
    },
    { routes: [{ route: 'lan', result: 'ok', ms: 7 }] },
  ],
  [
    'goes through a relay',
    async (calls, clock) => {
      const probe = calls.linkRtcProbe('all');
      probe.iceId('not an id');
      await clock.advance(20);
      probe.signal(5, { pc_total_ms: 1234.4, gather_ms: -5 });
      const pair = { local: 'relay', remote: 'srflx', proto: 'udp', relayProto: 'tls' } as const;
      probe.finish({ ok: true, pair, localSdp: sdp(host, host, relay), remote: [`candidate:1 1 ${host.replace('host', 'odd')}`] });
      calls.markLinkFrame('turn-relay');
    },
    {
      net: { type: 'wifi', ipv6: 'yes' },
      cands: { local: { host: 2, relay: 1 } },
      routes: [{ route: 'relay', result: 'ok', ms: 20 }],
      selected: { route: 'relay', local: 'relay', remote: 'srflx', proto: 'udp', relay_proto: 'tls' },
      seg: { signal_rtt: 15, pc_total: 1234 },
    },
    'relay',
  ],
  [
    'has no relay to go through',
    (calls) => {
      calls.linkRtcProbe('all').finish({ ok: false, code: 'ice_failed', relayAvailable: false });
      calls.failLinkAttempt('ice gave 401');
    },
    {
      routes: [
        { route: 'direct', result: 'fail', code: 'ice_failed', ms: 0 },
        { route: 'relay', result: 'fail', code: 'turn_unavailable', ms: 0 },
      ],
      fail_code: 'auth',
    },
  ],
])('an attempt that %s', async (_what, story, report, channel = 'unknown') => {
  const { reports, channel: counted } = await tell(story);
  expect(reports[0]).toMatchObject(report);
  expect(counted).toBe(channel);
});

it('counts from the start that it is told of, up to a minute back', async () => {
  const startBefore = async (ms: number) => {
    const { reports } = await tell((calls, clock) => {
      calls.beginLinkAttempt('回前台', clock.wall() - ms, 500);
      calls.failLinkAttempt('pc_unavailable');
    });
    return reports[1];
  };
  const resumed = { trigger: 'resume', away_ms: 500, fail_code: 'pc_unavailable' };
  expect(await startBefore(30_000)).toMatchObject({ ...resumed, started: -30_000, seg: { total: 30_000 } });
  expect(await startBefore(90_000)).toMatchObject({ ...resumed, started: -90_000, seg: { total: 0 } });
});
