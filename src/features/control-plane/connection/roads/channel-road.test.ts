import { expect, it } from 'vitest';
import { createManualClock } from '../../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../../lib/random';
import { createWorld } from '../../../../../sandbox/world';
import { connectedPhone, startPhone } from '../../../../../tests/whole-phone';

/** A phone on the way: signed in, and its computer is in another network. */
async function onTheWay(change: (world: ReturnType<typeof createWorld>) => unknown = () => undefined) {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  const comeHome = world.faults.add({ door: 'lan', lose: 'request' });
  change(world);
  const phone = startPhone(world, clock);
  await phone.finish(phone.state().loginToAccount('13800138001', 'Orvo2027'));
  await phone.finish(phone.state().connectToDevice('pc-studio'));
  await clock.advance(5000);
  const road = () => {
    const { transportMode, rtcRoute, connectionState, realtimeHealth } = phone.state();
    return `${transportMode} ${rtcRoute} ${connectionState} ${realtimeHealth}`;
  };
  /** Everything that the path has been, one after the other. */
  const roads: string[] = [];
  phone.host.store.subscribe(() => {
    if (roads.at(-1) !== road()) roads.push(road());
  });
  return { clock, world, phone, road, roads, computer: world.computer('pc-studio'), comeHome };
}

it('talks to the computer over a data channel, goes on through the tunnel when that ends, and finds the next', async () => {
  const { clock, world, phone, road, roads, computer } = await onTheWay();
  expect([road(), computer.direct.open.length]).toEqual(['webrtc direct connected live', 1]);
  await phone.finish(phone.state().listWorkspaceDirectories('/Users/xiaohe'));
  expect(world.log.find({ path: '/fs/list' }).map(({ door }) => door)).toEqual(['channel']);

  computer.direct.cut();
  await clock.advance(1000);
  expect(roads).toContain('tunnel unknown connected offline');
  expect([road(), computer.direct.open.length]).toEqual(['webrtc direct connected live', 1]);
  computer.direct.available = false;
  computer.direct.cut();
  await clock.advance(5000);
  expect([road(), computer.direct.open.length]).toEqual(['tunnel unknown connected live', 0]);
  phone.host.dispose();
  expect(clock.pending()).toBe(0);
});

it.each([401, 400])('comes back with a new ticket when the computer has forgotten the old one, and answers %i to it', async (status) => {
  const { clock, world, phone, road, computer } = await onTheWay();
  const { lanTicket } = phone.state();
  computer.engine.revokeTickets();
  world.faults.add({ path: '/rtc/offer', times: 1, answer: { status } });
  computer.direct.cut();
  await clock.advance(5000);
  expect([road(), phone.state().lanTicket === lanTicket]).toEqual(['webrtc direct connected live', false]);
  phone.host.dispose();
});

it.each([4, 500])('leaves a relay for a direct line as soon as there is one, and never for the tunnel (%i ms a frame)', async (frameMs) => {
  const { clock, world, phone, road, roads, computer } = await onTheWay((world) => (world.computer('pc-studio').terrain.route = 'relay'));
  expect(road()).toBe('webrtc relay connected live');
  await clock.advance(30_000);
  expect([road(), computer.direct.open.length]).toEqual(['webrtc relay connected live', 1]);
  Object.assign(computer.terrain, { route: 'direct', delayMs: [frameMs, frameMs] });
  world.faults.add({ door: 'server', delayMs: frameMs });
  await clock.advance(320_000);
  expect([road(), computer.direct.open.length]).toEqual(['webrtc direct connected live', 1]);
  expect(roads.filter((seen) => /tunnel|connecting|error/.test(seen))).toEqual([]);
  phone.host.dispose();
});

it('keeps a relay for as long as the computer does not let another line take over', async () => {
  const { clock, phone, road, roads, computer } = await onTheWay((world) => (world.computer('pc-studio').terrain.route = 'relay'));
  const [relay] = computer.direct.open;
  computer.terrain.route = 'direct';
  computer.direct.takesOver = false;
  await clock.advance(30_000);
  expect([road(), computer.direct.open, roads]).toEqual(['webrtc relay connected live', [relay], ['webrtc relay connected live']]);
  computer.direct.takesOver = true;
  await clock.advance(320_000);
  expect(road()).toBe('webrtc direct connected live');
  phone.host.dispose();
});

it('takes the local network in place of a channel when it comes home', async () => {
  const { clock, phone, road, computer, comeHome } = await onTheWay();
  comeHome();
  await phone.finish(phone.state().connect());
  await clock.advance(6000);
  expect([road(), computer.direct.open.length]).toEqual(['lan-direct unknown connected live', 0]);
  phone.host.dispose();
});

it('lets a channel rest while the app is away, and uses it again', async () => {
  const { clock, world, phone, road, computer } = await onTheWay();
  const [line] = computer.direct.open;
  phone.appState.set('background');
  await clock.advance(20_000);
  world.log.clear();
  await clock.advance(600_000);
  expect(world.log.find({ door: 'channel' })).toEqual([]);
  phone.appState.set('active');
  await clock.advance(1000);
  expect([road(), computer.direct.open]).toEqual(['webrtc direct connected live', [line]]);
  phone.host.dispose();
});

it('gives a channel up that died while the app was away, also where the computer answers no other offer before that', async () => {
  const { clock, phone, computer } = await connectedPhone({
    computer: 'pc-nordlicht',
    user: '13800138002',
    prepare: ({ faults }) => faults.add({ door: 'lan', lose: 'request' }),
  });
  const { appState, state } = phone;
  await clock.advance(8000);
  expect(state().transportMode).toBe('webrtc');
  appState.set('background');
  await clock.advance(20_000);
  computer.terrain.isDead = true;
  appState.set('active');
  await clock.advance(2500);
  expect([state().transportMode, state().realtimeHealth, state().notice]).toEqual(['tunnel', 'live', null]);
  phone.host.dispose();
});
