import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../tests/whole-phone';

it('follows the computer, and shows what it last said where that cannot be asked', async () => {
  const { clock, phone, world, computer } = await connectedPhone();
  const { state } = phone;
  const choose = (style: string) => phone.finish(phone.services().computer.send((calls) => calls.putToolGroupStyle(style)));
  const reads = () => world.log.find({ method: 'GET' }).filter(({ path }) => path.startsWith('/agent/settings')).length;

  await choose('recent');
  await clock.advance(1000);
  const before = reads();
  for (let time = 0; time < 3; time++) await phone.finish(state().refreshGroupStyle());
  expect([state().toolGroupStyle, reads() - before]).toEqual(['recent', 1]);
  await choose('grouped');
  await clock.advance(1000);
  expect(state().toolGroupStyle).toBe('grouped');

  // Nobody tells the phone while it is away.
  phone.appState.set('background');
  await clock.advance(60_000);
  await computer.otherDevice.chooseToolStyle('icons');
  computer.engine.restart();
  phone.appState.set('active');
  await clock.advance(3000);
  await phone.finish(state().refreshGroupStyle());
  expect(state().toolGroupStyle).toBe('icons');
  await choose('grouped');
  await clock.advance(1000);

  // Another computer has a setting of its own; back at the first, without a network, the phone remembers.
  await phone.finish(state().connectToDevice('pc-attic'));
  await clock.advance(1000);
  expect(state().toolGroupStyle).toBe('count');
  phone.networkInfo.set({ type: 'none', connected: false });
  void state().connectToDevice('pc-studio');
  await clock.advance(500);
  expect([state().selectedDeviceId, state().toolGroupStyle]).toEqual(['pc-studio', 'grouped']);
});

it('hears of a change while it asks for the first time', async () => {
  const { clock, phone, world, computer } = await connectedPhone();
  const { state } = phone;
  world.faults.add({ method: 'GET', path: '/agent/settings', replyMs: 400, times: 1 });
  void state().refreshGroupStyle();
  await clock.advance(100);
  await computer.otherDevice.chooseToolStyle('icons');
  await clock.advance(1000);
  expect(state().toolGroupStyle).toBe('icons');
});
