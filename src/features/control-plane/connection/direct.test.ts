import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../lib/random';
import { RequestBudget } from '../../../../lib/request-budget';
import { createWorld } from '../../../../sandbox/world';
import { startPhone } from '../../../../tests/whole-phone';

/** A phone that reaches its computer through the cloud alone. */
async function onTheTunnel() {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  world.faults.add({ door: 'lan', lose: 'request' });
  const computer = world.computer('pc-studio');
  computer.direct.available = false;
  const phone = startPhone(world, clock);
  await phone.finish(phone.state().loginToAccount('13800138001', 'Orvo2027'));
  await phone.finish(phone.state().connectToDevice('pc-studio'));
  await clock.advance(10_000);
  expect(phone.state()).toMatchObject({ transportMode: 'tunnel', realtimeHealth: 'live' });

  const told: string[] = [];
  const since = clock.monotonic();
  phone.host.store.subscribe((state, before) => {
    const { directPreparationStatus: status, directPreparationAttempts: attempts, directPreparationIntentId: intent } = state;
    if (status === before.directPreparationStatus && attempts === before.directPreparationAttempts) return;
    told.push(`${intent} ${attempts} ${status} ${clock.monotonic() - since}`);
  });
  const prepare = async (intent: string, signal?: AbortSignal, ms = 5000) => {
    const result = await phone.finish(phone.state().prepareDirectTransport(new RequestBudget(clock, ms), intent, signal));
    return result?.status === 'fulfilled' && result.value;
  };
  return { clock, phone, computer, told, prepare };
}

it('tries four times for a mini app and shows how it goes; another intent begins anew, unless nobody wants it any more', async () => {
  const { clock, phone, told, prepare } = await onTheTunnel();
  expect(await prepare('app-1')).toBe(false);
  await clock.advance(30_000);
  expect(told.splice(0)).toEqual([
    'app-1 1 preparing 0',
    'app-1 1 retrying 0',
    'app-1 2 retrying 200',
    'app-1 3 retrying 600',
    'app-1 4 retrying 1400',
    'app-1 4 exhausted 1400',
  ]);
  expect([await prepare('app-1'), told]).toEqual([false, []]);

  const closed = new AbortController();
  void prepare('app-2', closed.signal);
  await clock.advance(300);
  closed.abort();
  await clock.advance(30_000);
  expect(told.map((line) => line.replace(/ \d+$/, ''))).toEqual(['app-2 1 preparing', 'app-2 1 retrying', 'app-2 2 retrying']);
  phone.host.dispose();
  expect(clock.pending()).toBe(0);
});

it('is ready as soon as there is a road, also when nobody waits any more', async () => {
  const { clock, computer, told, prepare, phone } = await onTheTunnel();
  expect(await prepare('app-1')).toBe(false);
  computer.direct.available = true;
  await clock.advance(5000);
  expect(told.at(-1)).toMatch('app-1 2 ready');
  expect([await prepare('app-2'), phone.state().transportMode]).toEqual([true, 'webrtc']);
  phone.host.dispose();
});
