import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../tests/whole-phone';

it('follows the computer, and shows what it last said where that cannot be asked', async () => {
  const { clock, phone } = await connectedPhone();
  const { state } = phone;
  await clock.advance(2000);
  expect(state().toolGroupStyle).toBe('count');
  await phone.services().computer.write((calls) => calls.putToolGroupStyle('grouped'));
  await clock.advance(2000);
  expect(state().toolGroupStyle).toBe('grouped');

  // Another computer has a setting of its own; back at the first, without a network, the phone remembers.
  await phone.finish(state().connectToDevice('pc-attic'));
  await clock.advance(2000);
  expect(state().toolGroupStyle).toBe('count');
  phone.networkInfo.set({ type: 'none', connected: false });
  void state().connectToDevice('pc-studio');
  await clock.advance(500);
  expect([state().selectedDeviceId, state().toolGroupStyle]).toEqual(['pc-studio', 'grouped']);
});
