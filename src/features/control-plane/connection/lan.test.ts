import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../lib/random';
import { createWorld } from '../../../../sandbox/world';
import { newPhone, startPhone } from '../../../../tests/whole-phone';

/** A phone at home: signed in, with the computer in the same network. */
async function atHome() {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  const kept = newPhone();
  const phone = startPhone(world, clock, kept);
  await phone.finish(phone.state().loginToAccount('13800138001', 'Orvo2027'));
  await phone.finish(phone.state().connectToDevice('pc-studio'));
  await clock.advance(1000);
  world.log.clear();
  const list = () => phone.finish(phone.state().listWorkspaceDirectories('/Users/xiaohe'));
  const asked = (path: string, door: 'lan' | 'tunnel' | 'server') => world.log.find({ path, door }).length;
  return { clock, world, kept, phone, list, asked };
}

it('reaches the computer over the local network, and through the tunnel within one call when that is gone', async () => {
  const { clock, world, phone, list, asked } = await atHome();
  expect(phone.state()).toMatchObject({ transportMode: 'lan-direct', connectionState: 'connected' });
  await list();
  expect([asked('/fs/list', 'lan'), asked('/fs/list', 'tunnel')]).toEqual([1, 0]);

  world.faults.add({ door: 'lan', lose: 'request' });
  const start = clock.monotonic();
  expect(await list()).toMatchObject({ status: 'fulfilled' });
  expect(clock.monotonic() - start).toBeLessThanOrEqual(5000);
  expect([asked('/fs/list', 'tunnel'), phone.state().transportMode, phone.state().lanTicket]).toEqual([1, 'tunnel', null]);
  phone.host.dispose();
});

it('has its ticket renewed once for all calls that were refused, and leaves when the computer gives none', async () => {
  const { clock, world, phone, list, asked } = await atHome();
  const { lanTicket } = phone.state();
  world.computer('pc-studio').engine.revokeTickets();
  const results = await Promise.all([list(), list(), list()]);
  expect(results.map((result) => result?.status)).toEqual(['fulfilled', 'fulfilled', 'fulfilled']);
  expect([asked('/auth/lan/renew', 'lan'), phone.state().transportMode]).toEqual([1, 'tunnel']);
  // It comes back with a new one.
  await clock.advance(320_000);
  expect([phone.state().transportMode, phone.state().lanTicket === lanTicket]).toEqual(['lan-direct', false]);
  phone.host.dispose();
});

it('uses the ticket of the last time after a restart', async () => {
  const { clock, world, kept, phone, asked } = await atHome();
  phone.host.dispose();
  const next = startPhone(world, clock, kept);
  await clock.advance(3000);
  expect([next.state().transportMode, asked('/auth/lan/ticket', 'server')]).toEqual(['lan-direct', 0]);
  next.host.dispose();
});

it('is home at once after a restart, also when the computer has forgotten the ticket of the last time', async () => {
  const { clock, world, kept, phone, asked } = await atHome();
  phone.host.dispose();
  world.computer('pc-studio').engine.revokeTickets();
  const next = startPhone(world, clock, kept);
  await clock.advance(3000);
  expect([next.state().transportMode, asked('/auth/lan/ticket', 'server')]).toEqual(['lan-direct', 1]);
  next.host.dispose();
});

it('finds the computer at its new address', async () => {
  const { clock, world, phone, list, asked } = await atHome();
  const { home } = world.computer('pc-studio');
  const { lanBaseUrl } = phone.state().runtimeConfig;
  home.move();
  await clock.advance(5000);
  expect(phone.state()).toMatchObject({ transportMode: 'webrtc', realtimeHealth: 'live' });
  // The cloud tells it when the app looks for a better road.
  await clock.advance(300_000);
  const { transportMode, runtimeConfig } = phone.state();
  expect([transportMode, runtimeConfig.lanBaseUrl]).toEqual(['lan-direct', home.origin]);
  expect(home.origin).not.toBe(lanBaseUrl);
  await list();
  expect(asked('/fs/list', 'lan')).toBe(1);
  phone.host.dispose();
});
