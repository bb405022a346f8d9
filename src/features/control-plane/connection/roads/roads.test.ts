import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../../tests/whole-phone';

it('does not keep a road that proves itself when the phone has already changed its network', async () => {
  const { clock, phone, world } = await connectedPhone();
  const { state, appState, networkInfo } = phone;
  await clock.advance(20_000);
  appState.set('background');
  await clock.advance(40_000);
  expect(state().transportMode).toBe('lan-direct');

  world.faults.add({ door: 'lan', replyMs: 600, times: 1 });
  appState.set('active');
  await clock.advance(700);
  world.log.clear();
  world.faults.add({ door: 'lan', lose: 'reply' });
  networkInfo.set({ type: 'cellular', connected: true });
  await clock.advance(5000);
  const overLan = world.log.find({ door: 'lan' }).map(({ path }) => path);
  expect([overLan, state().realtimeHealth]).toEqual([['/agent/health'], 'live']);
});

it('opens a new data channel when the tunnel was faster than the old one', async () => {
  const { clock, phone, world } = await connectedPhone();
  const { state, networkInfo } = phone;
  world.faults.add({ door: 'lan', lose: 'request' });
  for (const type of ['cellular', 'wifi']) {
    networkInfo.set({ type, connected: true });
    await clock.advance(20_000);
    expect([type, state().transportMode]).toEqual([type, 'webrtc']);
  }
});

it('goes through the tunnel with a token that has expired, when there is no other road', async () => {
  const { clock, phone, world } = await connectedPhone();
  const { state, networkInfo } = phone;
  world.faults.add({ door: 'lan', lose: 'request' });
  state().setRemotePreference('tunnel');
  await clock.advance(5000);
  world.account.tokens.expireAccess();
  networkInfo.set({ type: 'cellular', connected: true });
  await clock.advance(5000);
  expect([state().transportMode, state().connectionState]).toEqual(['tunnel', 'connected']);
});

it('leaves a relay for the network at home, but only when the computer confirms where the events go on', async () => {
  const { clock, phone, world } = await connectedPhone({
    prepare({ computer, faults }) {
      computer('pc-studio').terrain.route = 'relay';
      faults.add({ door: 'lan', lose: 'request' });
    },
  });
  const road = () => [phone.state().transportMode, phone.state().rtcRoute, phone.state().realtimeHealth];
  world.faults.clear();
  const refuse = world.faults.add({ path: '/lan/handover', answer: { status: 409 } });
  await clock.advance(60_000);
  expect([road(), world.log.find({ door: 'lan', path: '/agent/events' })]).toEqual([['webrtc', 'relay', 'live'], []]);
  refuse();
  await clock.advance(300_000);
  expect(road()).toEqual(['lan-direct', 'unknown', 'live']);
});

it.each([
  ['no direct line comes about', 1000],
  ['no direct line comes about', 1500],
  ['the computer offers none', 1500],
])('stays on the tunnel of a slow network: %s, %i ms a request', async (why, delayMs) => {
  const { clock, phone, world } = await connectedPhone({
    prepare(home) {
      home.faults.add({ door: 'lan', lose: 'request' });
      const { direct, terrain } = home.computer('pc-studio');
      if (why === 'the computer offers none') direct.available = false;
      else terrain.route = 'none';
    },
  });
  await clock.advance(30_000);
  phone.networkInfo.set({ type: 'none', connected: false });
  world.lines.break();
  await clock.advance(2000);
  world.faults.add({ door: 'server', delayMs });
  phone.networkInfo.set({ type: 'cellular', connected: true });
  let seconds = 0;
  for (let second = 0; second < 300; second++) {
    await clock.advance(1000);
    const { connectionState, realtimeHealth } = phone.state();
    if (connectionState === 'connected' && realtimeHealth === 'live') seconds++;
  }
  expect(seconds).toBeGreaterThan(285);
  phone.host.dispose();
});
