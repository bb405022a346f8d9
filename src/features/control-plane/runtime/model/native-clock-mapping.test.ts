import { expect, it } from 'vitest';
import { createNativeClockMapping } from './native-clock-mapping';

const proof = {
  generation: 1,
  foreground: true,
  monotonicNow: 10_000,
  resolutionMs: 1,
  clockSource: 'android-elapsed-realtime',
  applicationStartedMonotonic: 9_000,
};

it('finds the script time of a native stamp, as exactly as the two readings allow', () => {
  const mapping = createNativeClockMapping();
  expect(mapping.observe(proof, 500, 504)).toBe(true);
  expect(mapping.started('applicationStartedAt')).toMatchObject({ earliest: -501, latest: -495, at: -498, errorBoundMs: 3 });
  expect(mapping.started('foregroundAt')).toBeUndefined();

  // A second has passed here and 1030 ms there: 24 more than the readings explain.
  expect(mapping.observe({ ...proof, monotonicNow: 11_030 }, 1500, 1500)).toBe(true);
  expect(mapping.started('applicationStartedAt')?.errorBoundMs).toBe(1 + 28);
});

it('trusts no reading that may be off by more than 50 ms, and none that went back', () => {
  const mapping = createNativeClockMapping();
  const refused: readonly [Partial<typeof proof>, number, number][] = [
    [{}, 500, 551],
    [{ resolutionMs: 51 }, 500, 500],
    [{ clockSource: 'wall' }, 500, 500],
    [{ monotonicNow: -1 }, 500, 500],
  ];
  for (const [change, before, after] of refused) expect(mapping.observe({ ...proof, ...change }, before, after)).toBe(false);
  mapping.observe(proof, 500, 500);
  expect(mapping.observe({ ...proof, monotonicNow: 9_999 }, 600, 600)).toBe(false);
  expect(mapping.started('applicationStartedAt')).toBeUndefined();
});
