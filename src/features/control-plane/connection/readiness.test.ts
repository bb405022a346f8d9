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
