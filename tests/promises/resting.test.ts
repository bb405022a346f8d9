// What a phone does while its user only looks: each timer and each request costs battery.
import { expect, it } from 'vitest';
import { HOUR } from '../../lib/clock';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld, type World } from '../../sandbox/world';
import { startPhone } from '../whole-phone';

const leaveHome = ({ faults }: World) => void faults.add({ door: 'lan', lose: 'request' });

it.each([
  { road: 'lan-direct', surround: () => undefined, most: 260 },
  {
    road: 'tunnel',
    surround(world: World) {
      leaveHome(world);
      world.computer('pc-studio').direct.available = false;
    },
    most: 270,
  },
  { road: 'webrtc', surround: leaveHome, most: 410 },
])('wakes at most $most times in an hour before a resting session, by $road', async ({ road, surround, most }) => {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  surround(world);
  let woken = 0;
  const counted = {
    ...clock,
    schedule: (run: () => void, ms: number) =>
      clock.schedule(() => {
        woken++;
        run();
      }, ms),
  };
  const { state, finish } = startPhone(world, counted);
  await finish(state().loginToAccount('13800138001', 'Orvo2027'));
  await finish(state().connectToDevice('pc-studio'));
  const resting = world
    .computer('pc-studio')
    .engine.sessions.all()
    .find(({ busy }) => !busy);
  await finish(state().setActiveSession(resting?.id ?? ''));
  await clock.advance(60_000);
  expect(state().transportMode).toBe(road);

  woken = 0;
  await clock.advance(HOUR);
  expect(state().transportMode).toBe(road);
  expect(woken).toBeLessThanOrEqual(most);
  // Else nothing was counted.
  expect(woken).toBeGreaterThan(60);
});
