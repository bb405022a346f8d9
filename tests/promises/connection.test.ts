import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { troubles } from '../../sandbox/wire/troubles';
import { createWorld } from '../../sandbox/world';
import { isHealthy } from '../../src/features/control-plane/connection/model/how-connected';
import { createDice } from '../dice';
import { startPhone } from '../whole-phone';

const RUNS = 25;
const DISTURBANCES_EACH = 20;

const people = ['13800138001', '13800138002'];

/** One phone, one world, and so many troubles between which all may have time to heal, or none. Every other phone is not at home. */
async function live(seed: number) {
  const { random, pick } = createDice(seed);
  const some = (most: number) => Math.floor(random() * most);
  const clock = createManualClock();
  const world = createWorld({ clock, random, chores: 0 });
  const goOut = () => seed % 2 === 0 && world.faults.add({ door: 'lan', lose: 'request' });
  goOut();
  const phone = startPhone(world, clock);
  const { state, finish, appState, networkInfo } = phone;

  const foreign: string[] = [];
  phone.host.store.subscribe(({ runtimeConfig: { deviceId }, accountUser, conversations }) => {
    if (deviceId === '') return;
    const { ownerId, engine } = world.computer(deviceId);
    if (String(ownerId) !== accountUser?.id) foreign.push(`${accountUser?.id} has ${deviceId}`);
    const own = new Set(engine.sessions.all().map(({ id }) => id));
    for (const { id } of conversations) if (!own.has(id)) foreign.push(`${deviceId} shows ${id}`);
  });

  const signIn = () => finish(state().loginToAccount(pick(people), 'Orvo2027'));
  const ownComputer = () => pick(world.computers.filter(({ ownerId }) => String(ownerId) === state().accountUser?.id));
  const choose = () => finish(state().connectToDevice(ownComputer().id));
  const disturbances: Readonly<Record<string, () => unknown>> = {
    cut: world.lines.break,
    slow: () => world.faults.add({ delayMs: some(4000), jitterMs: some(3000), times: 1 + some(8) }),
    lost: () => world.faults.add({ lose: pick(['request', 'reply']), times: 1 + some(8) }),
    mute: () => world.faults.add(troubles.muteEvents(some(4))),
    refused: () => world.faults.add(troubles.refuseEvents()),
    fault: () => world.faults.add({ door: 'server', times: 1 + some(4), answer: { status: 500 } }),
    expired: () => world.account.tokens.expireAccess(),
    tickets: () => pick(world.computers).engine.revokeTickets(),
    restart: () => pick(world.computers).engine.restart({ forgets: random() < 0.3 }),
    power: () => pick(world.computers).power.turn(random() < 0.5),
    back: () => appState.set('background'),
    front: () => appState.set('active'),
    network: () => networkInfo.set({ type: pick(['wifi', 'cellular']), connected: true, ssid: `net ${some(3)}` }),
    offline: () => networkInfo.set({ type: 'none', connected: false }),
    clock: () => clock.jumpWall(some(7_200_000) - 3_600_000),
    sleep: () => clock.jumpWall(some(3_600_000)),
    preference: () => state().setRemotePreference(pick(['webrtc', 'tunnel'])),
    button: () => void state().connect(),
    computer: choose,
    async account() {
      await signIn();
      await choose();
    },
  };

  await signIn();
  await choose();
  const met: string[] = [];
  for (let turn = 0; turn < DISTURBANCES_EACH; turn++) {
    const name = pick(Object.keys(disturbances));
    met.push(name);
    await disturbances[name]?.();
    await clock.advance(pick([0, 50, 300, 1500, 8000, 60_000]));
  }

  // All is well from here on. Whoever is signed out or has no computer says so once more.
  world.faults.clear();
  goOut();
  for (const { power } of world.computers) power.turn(true);
  networkInfo.set({ type: 'wifi', connected: true });
  appState.set('active');
  if (state().accountUser === null) await signIn();
  if (state().selectedDeviceId === null) {
    await finish(state().refreshAvailableDevices());
    await choose();
  }
  const events = phone.deps.transportLog.getTransportEvents;
  const [lastTrouble] = events();
  const attempts = () => {
    const since = events().slice(0, lastTrouble === undefined ? undefined : events().indexOf(lastTrouble));
    return since.filter(({ detail }) => /^恢复 #\d+ 开始/.test(detail)).length;
  };
  for (let waited = 0; waited < 300_000 && !isHealthy(state()); waited += 1000) await clock.advance(1000);

  const { connectionState, realtimeHealth, realtimeSyncStatus, connectionFence, notice } = state();
  const reached = [connectionState, realtimeHealth, realtimeSyncStatus, connectionFence];
  // That a ticket was withdrawn shows only when it is used.
  const triedTooOften = attempts() > (met.includes('tickets') ? 2 : 1);

  await finish(state().logoutAccount());
  const held = phone.services().link.counts();
  phone.host.dispose();
  await clock.advance(60_000);
  return { met, reached, complains: notice?.source === 'recovery', triedTooOften, foreign, held, timers: clock.pending() };
}

it('is connected again after 500 mixed disturbances, and never shows what is another’s', async () => {
  for (let seed = 1; seed <= RUNS; seed++) {
    const life = await live(seed);
    expect({ seed, ...life }).toEqual({
      seed,
      met: life.met,
      reached: ['connected', 'live', 'ready', 'none'],
      complains: false,
      triedTooOften: false,
      foreign: [],
      held: { timers: 0, subscriptions: 0, leases: 0 },
      timers: 0,
    });
  }
});
