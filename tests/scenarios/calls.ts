/*
 * Drives the phone's HTTP client against a sandbox over three ways in turn: the tunnel, a data
 * channel that never answers, and the local network. What the client claims is checked against the
 * sandbox's request log, which is cleared before each count, and against the client's own request
 * metrics. The tunnel part comes first because it yields the refreshed token and the session that
 * the later parts use. Time is real here, apart from an offset that lets a cooldown run out at
 * once.
 */
import { deepEqual, equal, ok, rejects } from 'node:assert/strict';
import { setMaxListeners } from 'node:events';
import { wait } from '../../lib/clock';
import { codedError } from '../../lib/coded-error';
import { startSandbox } from '../../sandbox/main';
import type { DataChannelTransport } from '../../src/features/control-plane/clients/engine-transports';
import { clock as realClock } from '../../src/platform/clock';
import { http } from '../../src/platform/http';
import { createCallingPhone } from '../contracts/calling-phone';
import type { Scenario } from './scenario';

export const scenario: Scenario = {
  about: 'calls a computer through the tunnel, over the local network and past a silent data channel; prints the newest calls',
  async run({ say }) {
    // All calls under way listen to one signal; Node takes more than ten for a leak.
    setMaxListeners(100);
    const sandbox = await startSandbox({ seed: 1 });
    const { world } = sandbox;
    let later = 0;
    // Raising `later` moves the phone's monotonic time forward without waiting, while timers still
    // run in real time.
    const clock = { ...realClock, monotonic: () => realClock.monotonic() + later };
    const phone = createCallingPhone({ http, clock, settings: world.settings });
    const { client, config, transports } = phone;
    const writes = (door: 'tunnel' | 'lan') => world.log.find({ door, method: 'PATCH' }).length;
    // The metrics list the latest call first.
    const newest = () => transports.getRequestMetrics()[0];
    try {
      const token = await phone.signIn();
      const studio = world.computer('pc-studio');
      const { sessions } = await client.listSessions(config, token);
      for (const { title } of sessions.slice(0, 6)) say(title);
      say(`… ${sessions.length} sessions through the tunnel`);
      const [first] = sessions;
      ok(first);

      // An old token meets ten calls at once: one refresh, and each call goes out once more.
      world.account.tokens.expireAccess();
      world.log.clear();
      await Promise.all(Array.from({ length: 10 }, () => client.getWorkspace(config, token)));
      equal(world.log.find({ path: '/oauth/token' }).length, 1);
      // Ten calls are turned away with the expired token and ten go out again with the new one,
      // which makes 20, for a single refresh.
      equal(world.log.find({ path: '/agent/workspace', door: 'server' }).length, 20);
      // `token` has expired by now; the calls that follow need the one that replaced it.
      const fresh = phone.refresh.newestOf(token);

      // Lost on the way there, lost on the way back, refused: a write arrives once at most, and its failure is told.
      for (const [trouble, arrived] of [
        [{ lose: 'request' }, 0],
        [{ lose: 'reply' }, 1],
        [{ answer: { status: 401 } }, 0],
      ] as const) {
        world.log.clear();
        const heal = world.faults.add({ door: 'tunnel', method: 'PATCH', ...trouble });
        await rejects(client.renameSession(config, fresh, first.id, '改个名字'));
        // A lost reply counts as one arrival, because the computer has carried out the write. The
        // client cannot tell this from a lost request, so it must reject in both cases and not
        // send again.
        equal(writes('tunnel'), arrived);
        heal();
      }

      // A data channel that is open and says nothing; what is written to it finds it closed.
      const channel: DataChannelTransport = {
        isAlive: true,
        lastReceivedAgoMs: 0,
        bufferedAmount: 0,
        frameXray: { envelopes: {}, sseTypes: {} },
        isDirect: true,
        openStream: () => () => undefined,
        async request({ method, timeoutMs = 0, signal }) {
          if (method !== 'GET') throw codedError('rtc_closed');
          // A read hangs for as long as the client allows it, then fails as a timeout. Writes fail
          // at once, one line above.
          await wait(clock, timeoutMs, signal);
          throw codedError('rtc_request_timeout');
        },
      };
      const unregister = transports.registerWebRtcTransport(channel);
      const started = realClock.monotonic();
      await client.listPendingQuestions(config, fresh);
      const waited = realClock.monotonic() - started;
      // The read waits out its share of time on the data channel, about 1.8 seconds, before the
      // tunnel answers. The upper bound leaves room for a slow machine.
      ok(waited >= 1790 && waited < 3000, `${waited} ms`);
      deepEqual(newest()?.routes, ['dc', 'tunnel']);
      await client.listPendingQuestions(config, fresh);
      // After one timeout the channel is passed over for a while, so this read goes straight to
      // the tunnel.
      deepEqual([newest()?.routes, newest()?.fallback], [['tunnel'], 'rtc_business_cooldown']);
      // Five seconds end the cooldown; without them the write below would not try the data
      // channel.
      later += 5000;
      world.log.clear();
      await rejects(client.renameSession(config, fresh, first.id, '再改一次'), { code: 'rtc_closed' });
      // Unlike the read, a write that fails on the channel does not move on to the tunnel, where
      // it might be carried out a second time.
      deepEqual([newest()?.routes, writes('tunnel')], [['dc'], 0]);
      unregister();

      const lan = await phone.joinLan(fresh, studio.home.origin);
      const atHome = await client.listSessions(lan.config, lan.ticket);
      equal(atHome.sessions.length, sessions.length);
      say(`the same ${atHome.sessions.length} over the local network\n`);
      await client.renameSession(lan.config, lan.ticket, first.id, '在家改名');
      equal(writes('lan'), 1);
      // The computer starts anew and forgets its tickets.
      studio.engine.revokeTickets();
      await rejects(client.getWorkspace(lan.config, lan.ticket), { name: 'LanTransportLostError' });

      for (const { routes, status, ms, bytes, error, fallback = '', path } of transports.getRequestMetrics().slice(0, 16))
        say(
          `${routes.join('→').padEnd(15)}${String(status ?? '-').padEnd(5)}${ms.toFixed(0).padStart(5)} ms ${String(bytes).padStart(6)} B  ${path}  ${error ?? fallback}`,
        );
    } finally {
      // The sandbox is stopped also when a check fails.
      await sandbox.stop();
    }
  },
};
