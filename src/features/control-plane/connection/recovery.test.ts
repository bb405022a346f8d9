import { expect, it } from 'vitest';
import { openCore } from '../../../../tests/core';
import { OrvoRequestError } from '../clients/model/request-errors';
import { RecoveryReason } from '../core/recovery-reason';
import type { RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Services } from '../runtime/services';
import { createLink, type Link } from './link';
import { createRecoveryController, type Recovery } from './recovery';
import type { Attempt } from './roads/attempt';
import type { Outcome } from './roads/roads';

const reason = RecoveryReason;
type Find = (attempt: Attempt, core: Core) => Promise<Outcome>;

const connects: Find = async ({ isCurrent, plan }, { submit, domains: { connection, mobileSync } }) => {
  await submit([connection.beginRoute({ quiet: plan.isQuiet }, isCurrent)]);
  await submit([connection.publishTunnel(isCurrent), mobileSync.publishStatus('ready')]);
  await submit([connection.health('live', {}, isCurrent)]);
  return 'taken';
};
const findsNothing: Find = () => Promise.resolve('none');
const waits: Find = () => new Promise(() => undefined);

/** A signed-in phone with a computer, on roads that the test makes. */
async function open() {
  const world = { find: connects as Find, attempts: [] as string[], lines: 0 };
  let link: Link | undefined;
  let recovery: Recovery | undefined;
  const { core, clock, read, runtime } = openCore({
    build(given) {
      link = createLink(given);
      const started = () => world.lines++;
      const others = new Proxy({}, { get: () => () => undefined });
      const roads = {
        find(attempt: Attempt) {
          world.attempts.push(`${clock.monotonic()} ${attempt.reason}`);
          return world.find(attempt, given);
        },
      };
      const later = new Proxy({} as Services, {
        get: (_, name) => ({ recovery, catchUp: { start: started } })[name as string] ?? others,
      });
      recovery = createRecoveryController(given, { link, roads, later } as never);
    },
  });
  if (link === undefined || recovery === undefined) throw new Error('not built');
  const { account, device, connection } = core.domains;
  const user = { id: 'ann', name: '', email: '' };
  await core.submit([account.acceptSession({ accessToken: 'a', refreshToken: 'r' }, user, core.runtimeConfigDefaults)]);
  await core.submit([device.restoreSelection({ deviceId: 'pc', pcBaseUrl: '' }), connection.lifecycle('connecting')]);
  const told = () => {
    const { connectionState, connectionFence, error }: RuntimeData = read();
    return [connectionState, connectionFence, error];
  };
  return { core, clock, read, runtime, link, recovery, world, told, attempts: () => world.attempts.splice(0) };
}

it('tries four times, asks the user, and begins anew when the user does something', async () => {
  const { clock, recovery, link, world, told, attempts, core } = await open();
  world.find = findsNothing;
  void recovery.connect();
  await clock.settle();
  expect(told()).toEqual(['error', 'none', '连接恢复失败，正在重试']);
  await clock.advance(60_000);
  expect(attempts()).toEqual(['0 连接设备', '200 连接恢复重试', '600 连接恢复重试', '1400 连接恢复重试']);
  expect(told()).toEqual(['error', 'manual_recovery', '连接重试已耗尽，请手动重试']);

  for (const why of [reason.Watchdog, reason.RecoveryRetry, reason.AppDirectPreparation]) void recovery.request(why);
  await recovery.lineEnded({ message: 'gone', livedMs: 0 });
  await clock.advance(3_600_000);
  expect([attempts(), link.counts().timers]).toEqual([[], 0]);

  // Another network is news, and so is a call of the user's.
  await core.submit([core.domains.connection.networkTransition('wifi', 7)]);
  void recovery.request(reason.NetworkChanged);
  await clock.advance(60_000);
  expect(attempts().length).toBe(4);
  recovery.resetEpisode();
  void recovery.request(reason.RecoveryRetry);
  await clock.advance(60_000);
  expect(attempts().length).toBe(4);

  world.find = connects;
  void recovery.connect();
  await clock.advance(1000);
  expect([told(), link.episode()?.attempts]).toEqual([['connected', 'none', null], 0]);
});

it('makes one attempt of reasons that come together, and replaces one under way only when the user asks', async () => {
  const { clock, recovery, world, attempts } = await open();
  void recovery.request(reason.Watchdog);
  await clock.advance(100);
  void recovery.request(reason.EventNetworkChanged);
  void recovery.request(reason.Foreground);
  await clock.advance(1000);
  expect(attempts()).toEqual(['350 回前台']);

  const signals: AbortSignal[] = [];
  world.find = (attempt, core) => {
    signals.push(attempt.signal);
    return signals.length === 1 ? waits(attempt, core) : connects(attempt, core);
  };
  void recovery.request(reason.DataChannelLost);
  void recovery.request(reason.RecoveryRetry);
  await clock.settle();
  expect([attempts().length, signals[0]?.aborted]).toEqual([1, false]);
  void recovery.connect();
  await clock.settle();
  expect([attempts().length, signals[0]?.aborted]).toEqual([1, true]);
});

it('gives an attempt five seconds from its cause, and says why it was not enough', async () => {
  const { clock, recovery, world, told, core, attempts } = await open();
  world.find = waits;
  const since = { wall: clock.wall() - 2000, monotonic: clock.monotonic() - 2000 };
  void recovery.request(reason.DataChannelLost, { since });
  await clock.advance(2999);
  expect(told()[0]).toBe('connecting');
  await clock.advance(1);
  expect(told()).toEqual(['error', 'none', '连接未能在5秒内就绪：request_timeout']);
  await clock.advance(200);
  expect(attempts()).toEqual(['0 DC断开', '3200 连接恢复重试']);

  world.find = () => Promise.reject(new OrvoRequestError(403, 'no'));
  void recovery.connect();
  await clock.settle();
  expect(told().slice(0, 2)).toEqual(['error', 'auth']);

  // The line is open and everything is read: the first sign of life completes what the time was too short for.
  const { connection, mobileSync } = core.domains;
  world.find = async ({ isCurrent }) => {
    await core.submit([connection.beginRoute(), mobileSync.publishStatus('ready')]);
    await core.submit([connection.publishTunnel(isCurrent)]);
    await core.submit([connection.health('reconnecting')]);
    return 'taken';
  };
  void recovery.connect();
  await clock.advance(6000);
  expect(told().slice(0, 2)).toEqual(['connected', 'none']);
  await core.submit([connection.health('live')]);
  expect(told()).toEqual(['connected', 'none', null]);
});

it('opens a line that ends twice, then looks for a road', async () => {
  const { clock, recovery, world, attempts, told } = await open();
  await recovery.connect();
  attempts();
  const end = (livedMs: number, status?: number) =>
    recovery.lineEnded({ message: 'cut by http://host/path?a=b Bearer abc', livedMs, ...(status === undefined ? {} : { status }) });
  const after = async (ms: number) => {
    await clock.advance(ms);
    return [world.lines, attempts().length];
  };
  await end(60_000);
  expect([await after(199), await after(1)]).toEqual([
    [0, 0],
    [1, 0],
  ]);
  await end(10);
  expect([await after(799), await after(1)]).toEqual([
    [1, 0],
    [2, 0],
  ]);
  await end(10);
  await clock.advance(1050);
  expect([world.lines, attempts()]).toEqual([2, ['2050 实时流错误 - cut by [redacted] [redacted]']]);

  await end(60_000, 401);
  expect(told()).toEqual(['error', 'auth', '连接恢复失败，正在重试']);
  await clock.advance(450);
  expect([attempts().length, told()]).toEqual([1, ['connected', 'none', null]]);
});

it('tries again soon when the line that an attempt has opened ends at once, then gives it time', async () => {
  const { clock, recovery, world, attempts } = await open();
  await recovery.connect();
  attempts();
  world.find = waits;
  const refuse = async (livedMs: number) => {
    await recovery.lineEnded({ message: 'refused', status: 401, livedMs });
    await clock.advance(450);
    return attempts().length;
  };
  expect([await refuse(60_000), await refuse(10), await refuse(10)]).toEqual([1, 1, 0]);
  world.find = connects;
  await clock.advance(6000);
  expect(attempts().length).toBe(1);
});

it('looks for a better road after 5, 15 and 30 minutes, and for a way off a relay after 10 seconds', async () => {
  const { clock, recovery, world, attempts, told, core } = await open();
  await recovery.connect();
  const minutes = () => attempts().map((attempt) => Math.round(Number(attempt.split(' ')[0]) / 60_000));
  world.find = (attempt, given) => (world.attempts.length % 2 === 0 ? waits(attempt, given) : Promise.resolve('kept'));
  await clock.advance(7_200_000);
  expect([minutes(), told()]).toEqual([
    [0, 5, 20, 50, 80, 110],
    ['connected', 'none', null],
  ]);

  const relay = { lanTicket: 't', lanTicketExpiresAtMs: 0, rtcRoute: 'relay' } as const;
  await core.submit([core.domains.connection.publishRtc({ ...relay, keepsLine: true })]);
  await clock.advance(1_300_000);
  expect(attempts()).toEqual(['7210000 P2P恢复', '7510000 P2P恢复', '8415000 P2P恢复']);

  const lan = { lanTicket: 't', lanTicketExpiresAtMs: 0, lanBaseUrl: 'http://pc.test', keepsLine: true };
  await core.submit([core.domains.connection.publishLan(lan)]);
  await clock.advance(7_200_000);
  expect(attempts()).toEqual([]);

  // A call has failed there: that is mostly over at once, unless it happens again.
  const failedAt = clock.monotonic();
  for (const _time of [1, 2]) {
    await core.submit([core.domains.connection.publishLan(lan)]);
    await core.submit([core.domains.connection.dropLan()]);
    await core.submit([core.domains.connection.health('live')]);
    await clock.advance(10_000);
  }
  expect(attempts()).toEqual([`${failedAt + 10_000} 连接恢复重试`]);
});

it('leaves nothing behind when the computer changes, the network goes or the app is away', async () => {
  const { clock, recovery, link, world, attempts, core, runtime } = await open();
  const { connection, device } = core.domains;
  world.find = findsNothing;
  const ways: (() => unknown)[] = [
    () => core.submit([connection.networkTransition('none', 1, { offline: true })], { givesUp: 'offline' }),
    recovery.suspendTransport,
    () => core.submit([device.restoreSelection({ deviceId: 'another', pcBaseUrl: '' })]),
  ];
  for (const leave of ways) {
    await core.submit([connection.networkTransition('wifi', 0)]);
    void recovery.connect();
    await clock.settle();
    expect(link.counts().timers).toBe(1);
    attempts();
    void leave();
    await clock.advance(60_000);
    expect([link.counts(), attempts()]).toEqual([{ timers: 0, subscriptions: 0, leases: 0 }, []]);
  }
  runtime.dispose();
  expect(clock.pending()).toBe(0);
});
