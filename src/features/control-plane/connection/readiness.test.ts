import { expect, it } from 'vitest';
import { connectedPhone, startPhone } from '../../../../tests/whole-phone';

it('tells from when on a start has shown what was kept, reached the computer and got in step', async () => {
  const { clock, phone, world, kept } = await connectedPhone();
  await clock.advance(5000);
  phone.host.dispose();
  world.faults.add({ delayMs: 50 });
  const next = startPhone(world, clock, kept);
  await clock.advance(3000);
  const layers = next.state().readinessDiagnostics();
  const times = [layers['local-visible'], layers['network-ready'], layers['facts-ready']].map(Number);
  expect(times).not.toContain(NaN);
  expect(times).toEqual(times.toSorted((one, other) => one - other));
  expect(new Set(times).size).toBeGreaterThan(1);
  next.host.dispose();
});

it('tells it anew for each session that is opened, over the tunnel too', async () => {
  const { clock, phone, open, resting } = await connectedPhone({
    prepare({ computer, faults }) {
      computer('pc-studio').direct.available = false;
      faults.add({ door: 'lan', lose: 'request' });
    },
  });
  for (const session of resting.slice(0, 2)) {
    const from = clock.monotonic();
    await open(session);
    await clock.advance(5000);
    const { 'local-visible': shown = 0, 'facts-ready': known = 0 } = phone.state().readinessDiagnostics();
    expect([phone.state().transportMode, shown >= from, known >= from]).toEqual(['tunnel', true, true]);
  }
  phone.host.dispose();
  expect(clock.pending()).toBe(0);
});
