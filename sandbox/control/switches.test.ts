/*
 * Presses each switch in turn in a small world with a phone signed in, on a clock that moves by
 * hand. It compares the state of all switches before, between and after the presses, so one that
 * changes another for good is noticed too.
 */
import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { pickUpPhone } from '../hand-phone';
import { createWorld } from '../world';
import { createSwitches } from './switches';

it('has switches that work, and leave nothing behind when they are off again', async () => {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(2), chores: 2 });
  await pickUpPhone(world, 'pc-studio');
  const switches = createSwitches(world);
  const state = () => Object.fromEntries(switches.map(({ id, on }) => [id, on?.()]));
  expect(new Set(switches.map(({ id }) => id)).size).toBe(switches.length);

  const before = state();
  for (const { on, press } of switches) {
    await press();
    // What happens once has no state to return to, so one press is enough.
    if (on === undefined) continue;
    expect(state()).not.toEqual(before);
    await press();
    expect(state()).toEqual(before);
  }
  await clock.advance(30_000);
  // Rules from `next` that no request has met may remain, with `times` at 1. A rule left behind
  // without that count would fail here.
  expect(world.faults.list().every(({ times }) => times === 1)).toBe(true);
  expect(world.society.post.conversations(204_811)[0]).toMatchObject({ peer: '204977' });
});
