import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../tests/whole-phone';

/** A phone that only hears of its computer through the cloud. */
async function farAway(muteAfter?: number) {
  const { clock, world, phone, computer } = await connectedPhone({
    prepare({ faults, computers }) {
      faults.add({ door: 'lan', lose: 'request' });
      for (const { direct } of computers) direct.available = false;
      if (muteAfter !== undefined) faults.add({ door: 'server', path: '/agent/events', muteAfter, times: 1 });
    },
  });
  await clock.advance(1000);
  const lines = () => world.log.find({ door: 'server', path: '/agent/events' }).map(({ path }) => path);
  return { clock, phone, lines, breakLines: world.lines.break, faults: world.faults, ...computer };
}

it('goes on from the last event when the line breaks', async () => {
  const { clock, phone, lines, breakLines, otherDevice } = await farAway();
  await otherDevice.create('eins');
  await clock.advance(1000);
  const { boot, committedCursor } = phone.services().ledger.cursor()?.consumer.status() ?? {};
  breakLines();
  await otherDevice.create('zwei');
  expect(lines()).toHaveLength(1);
  await clock.advance(5000);
  expect(lines()).toEqual([expect.anything(), expect.stringContaining(`lastSeq=${committedCursor}&boot=${boot}`)]);
  expect(phone.state().realtimeHealth).toBe('live');
  expect(phone.state().conversations.map(({ title }) => title)).toEqual(expect.arrayContaining(['eins', 'zwei']));
});

it('opens another line when one never says anything', async () => {
  const { clock, phone, lines, breakLines, faults } = await farAway();
  faults.add({ path: '/agent/events', silent: true, times: 1 });
  breakLines();
  await clock.advance(7000);
  expect([lines().length, phone.state().realtimeHealth]).toEqual([3, 'live']);
});

it.each([
  ['balanced', 45_000, 0],
  ['saver', 90_000, 0],
  ['balanced, and another app was in front when it was noticed', 66_000, 12_000],
] as const)('gives a line up that has said nothing for too long (%s)', async (level, silence, awayMs) => {
  const { clock, phone, lines } = await farAway(3);
  if (level === 'saver') phone.state().setPowerSaveLevel(level);
  await clock.advance(silence);
  expect(lines()).toHaveLength(1);
  if (awayMs > 0) phone.appState.set('background');
  await clock.advance(awayMs);
  phone.appState.set('active');
  await clock.advance(60_000);
  expect(lines()).toHaveLength(2);
  expect(phone.state().realtimeHealth).toBe('live');
});
