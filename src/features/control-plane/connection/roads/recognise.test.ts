import { expect, it } from 'vitest';
import { createManualClock } from '../../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../../lib/random';
import { createMemoryHttp } from '../../../../../sandbox/wire/memory-http';
import type { Peer } from '../../../../../sandbox/wire/peer';
import { createWorld } from '../../../../../sandbox/world';
import { startPhone } from '../../../../../tests/whole-phone';

/**
 * A phone at home, and a café whose network answers at every address as if it were the user's computer, with a program as old.
 * `overheard`: who runs it has been a guest at home, and knows what the computer answers there.
 */
async function atHome({ id = 'pc-studio', user = '13800138001', overheard = /^$/ } = {}) {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  const impostor = createWorld({ clock, random: createSeededRandom(99), chores: 0 }).computer(id).engine.peer;
  const { home, engine } = world.computer(id);
  let isOut = false;
  const heard: string[] = [];
  const listen: Peer = (request) => {
    heard.push(request.url.pathname + request.url.search + new TextDecoder().decode(request.body));
    return (overheard.test(request.url.pathname) ? engine.peer : impostor)(request);
  };
  const http = createMemoryHttp((origin) => (isOut && origin === home.origin ? listen : world.peerAt(origin)));
  const phone = startPhone({ ...world, http }, clock);
  phone.networkInfo.set({ type: 'wifi', connected: true, ssid: 'home' });
  await phone.finish(phone.state().loginToAccount(user, 'Orvo2027'));
  await phone.finish(phone.state().connectToDevice(id));
  const session = engine.sessions.all().find(({ busy }) => !busy)?.id ?? '';
  await phone.finish(phone.state().setActiveSession(session));
  await clock.advance(1000);
  expect(phone.state().transportMode).toBe('lan-direct');
  const leave = () => {
    isOut = true;
    world.lines.break();
  };
  return { clock, world, phone, engine, session, heard, leave };
}
type Home = Awaited<ReturnType<typeof atHome>>;

it.each<[how: string, go: (home: Home) => Promise<void>]>([
  [
    'by way of the street',
    async ({ clock, phone: { networkInfo }, leave }) => {
      networkInfo.set({ type: 'none', connected: false });
      leave();
      await clock.advance(1000);
      networkInfo.set({ type: 'wifi', connected: true, ssid: 'café' });
    },
  ],
  [
    'from one Wi-Fi to the other',
    async ({ phone: { networkInfo }, leave }) => {
      leave();
      networkInfo.set({ type: 'wifi', connected: true, ssid: 'café' });
      return Promise.resolve();
    },
  ],
  [
    'while another app is in front, and the phone says nothing of it',
    async ({ clock, phone: { appState }, leave }) => {
      appState.set('background');
      await clock.advance(20_000);
      leave();
      appState.set('active');
    },
  ],
  [
    'while the phone says nothing of it',
    async ({ clock, leave }) => {
      leave();
      await clock.advance(10);
    },
  ],
])('tells a stranger who answers at the address of the home nothing: the phone comes %s', async (_, go) => {
  const home = await atHome();
  const { clock, world, phone, session, heard } = home;
  const run = phone.services().ledger.cursor()?.boot ?? '';
  await go(home);
  void phone.finish(phone.state().refreshConversations());
  await phone.finish(phone.state().sendPrompt(session, 'my PIN is 4711'));
  await clock.advance(10_000);
  const { transportMode, realtimeHealth, conversations } = phone.state();
  expect([transportMode, realtimeHealth, conversations.some(({ id }) => id === session)]).toEqual(['webrtc', 'live', true]);
  expect(world.log.find({ computer: 'pc-studio', body: '4711' })).toHaveLength(1);
  expect(heard.filter((told) => told.includes('4711') || told.includes(run))).toEqual([]);
  phone.host.dispose();
});

it.each([
  ['pc-nordlicht', '13800138002', 'webrtc'],
  ['pc-attic', '13800138001', 'tunnel'],
])('is not taken in by a former guest who knows all sessions of a computer with an older program: %s', async (id, user, road) => {
  const { clock, world, phone, session, heard, leave } = await atHome({ id, user, overheard: /sessions/ });
  leave();
  phone.networkInfo.set({ type: 'wifi', connected: true, ssid: 'café' });
  await clock.advance(1000);
  await phone.finish(phone.state().sendPrompt(session, 'my PIN is 4711'));
  await clock.advance(10_000);
  expect([phone.state().transportMode, phone.state().realtimeHealth]).toEqual([road, 'live']);
  expect(world.log.find({ computer: id, body: '4711' })).toHaveLength(1);
  expect(heard.filter((told) => told.includes('4711'))).toEqual([]);
  phone.host.dispose();
});

it.each([
  ['its program has begun anew', ({ engine }: Home) => engine.restart()],
  ['the internet is gone', ({ world }: Home) => void world.faults.add({ door: 'server', lose: 'request' })],
])('knows the computer again at home: %s', async (_, happen) => {
  const home = await atHome();
  const { clock, world, phone } = home;
  happen(home);
  world.lines.break();
  await clock.advance(3000);
  expect([phone.state().transportMode, phone.state().realtimeHealth]).toEqual(['lan-direct', 'live']);
  phone.host.dispose();
});
