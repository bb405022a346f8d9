import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../tests/whole-phone';

type Home = Awaited<ReturnType<typeof connectedPhone>>;

const leaveHome = async ({ clock, phone, world }: Home, offlineMs: number) => {
  world.faults.add({ door: 'lan', lose: 'request' });
  world.faults.add({ door: 'server', delayMs: 300 });
  phone.networkInfo.set({ type: 'none', connected: false });
  world.lines.break();
  const arrive = () => phone.networkInfo.set({ type: 'cellular', connected: true });
  if (offlineMs > 0) clock.schedule(arrive, offlineMs);
  else arrive();
  await clock.advance(300);
};
const switchOff = async ({ clock, computer }: Home) => {
  computer.power.turn(false);
  await clock.advance(60_000);
};

it.each<[why: string, trouble: (home: Home) => Promise<void>, arrives: boolean, withinMs: number]>([
  ['recovery gave up, and the computer is back', async (home) => switchOff(home).then(() => home.computer.power.turn(true)), true, 200],
  ['the computer is still off', switchOff, false, 2500],
  ['the phone takes another network', (home) => leaveHome(home, 0), true, 2500],
  ['the phone is between two networks', (home) => leaveHome(home, 1500), true, 4000],
  ['the phone has no network', (home) => leaveHome(home, 3_600_000), false, 2200],
])('what the user sends waits for the road: %s', async (_, trouble, arrives, withinMs) => {
  const home = await connectedPhone();
  const { clock, phone, world, resting, open } = home;
  const [id = ''] = resting;
  await open(id);
  await trouble(home);
  const since = clock.monotonic();
  await phone.finish(phone.state().sendPrompt(id, 'are you there'));
  expect(clock.monotonic() - since).toBeLessThanOrEqual(withinMs);
  const hasArrived = world.log.find({ method: 'POST', path: '/prompt', body: 'are you there' }).length > 0;
  expect([hasArrived, phone.state().notice === null]).toEqual([arrives, arrives]);
  phone.host.dispose();
});

it('a session that is opened has the connection tried anew', async () => {
  const home = await connectedPhone();
  const { clock, phone, computer, resting } = home;
  await switchOff(home);
  computer.power.turn(true);
  expect(phone.state().connectionFence).toBe('manual_recovery');
  await phone.state().setActiveSession(resting[0] ?? '');
  await clock.advance(500);
  expect([phone.state().connectionState, phone.state().realtimeHealth]).toEqual(['connected', 'live']);
  phone.host.dispose();
});
