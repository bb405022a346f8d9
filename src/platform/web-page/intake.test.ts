import { expect, it } from 'vitest';
import { createIntake } from './intake';

it('lets a page say as much as it likes, until everything else has to wait for it', () => {
  let now = 0;
  let turn = () => undefined as void;
  const mayGoOn = createIntake({
    monotonic: () => now,
    schedule(run) {
      turn = run;
      return () => undefined;
    },
  });
  const say = (times: number, length = 100) => Array.from({ length: times }, () => mayGoOn(length)).every(Boolean);
  expect(say(10_000)).toBe(true);
  now += 101;
  expect(say(1)).toBe(false);
  turn();
  // The phone was busy with something else, and all that the page had asked came at once.
  expect(say(1)).toBe(true);
  now += 1000;
  expect(say(64)).toBe(true);
  turn();
  expect(say(1, 100_000_000)).toBe(true);
  now += 101;
  expect(say(1, 100_000_000)).toBe(false);
});
