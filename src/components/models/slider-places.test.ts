import { expect, it } from 'vitest';
import { levelIndexFromOffset, nameOffset } from './slider-places';

it('finds the level under a finger, and keeps its name on the track', () => {
  expect([0, 24, 25, 150, 400, -9].map((x) => levelIndexFromOffset(x, 300, 7))).toEqual([0, 0, 1, 3, 6, 0]);
  expect([levelIndexFromOffset(90, 0, 7), levelIndexFromOffset(90, 300, 1)]).toEqual([0, 0]);
  expect([0, 0.5, 1].map((fraction) => nameOffset(fraction, 300, 40))).toEqual([10, 98, 248]);
});
