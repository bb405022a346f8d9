import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../tests/whole-phone';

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
