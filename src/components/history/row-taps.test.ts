import { expect, it } from 'vitest';
import { createRowTaps, type TouchEvent } from './row-taps';

const at = (pageX: number, identifier = 0) => ({ pageX, identifier });
const begun = (...touches: ReturnType<typeof at>[]): TouchEvent => ({ nativeEvent: { touches, changedTouches: touches } });
const lifted = (...changedTouches: ReturnType<typeof at>[]): TouchEvent => ({ nativeEvent: { touches: [], changedTouches } });

interface Tap {
  readonly from?: TouchEvent;
  readonly on?: string;
  readonly press: TouchEvent;
  /** The list as it is when the finger comes down, and when it lifts. */
  readonly lists?: readonly [string | null, string | null];
}

it.each<[string, Tap, boolean]>([
  ['in its place', { from: begun(at(50)), press: lifted(at(50)) }, true],
  ['10 to the side', { from: begun(at(50)), press: lifted(at(40)) }, true],
  ['11 to the side', { from: begun(at(50)), press: lifted(at(61)) }, false],
  ['begun on another row', { from: begun(at(50)), on: 'session:b', press: lifted(at(50)) }, false],
  ['of another finger', { from: begun(at(50)), press: lifted(at(50, 1)) }, false],
  ['of two fingers', { from: begun(at(50), at(90, 1)), press: lifted(at(50)) }, false],
  ['begun before the list became another one', { from: begun(at(50)), press: lifted(at(50)), lists: ['a', 'b'] }, false],
  ['that nobody saw begin', { press: lifted(at(50)) }, false],
  ['by a mouse or a screen reader', { press: { nativeEvent: {} } }, true],
  ['by a screen reader, in a list that is closed', { press: { nativeEvent: {} }, lists: ['a', null] }, false],
])('a tap %s', (_case, { from, on = 'session:a', press, lists = ['a', 'a'] }, counts) => {
  let [list] = lists;
  const taps = createRowTaps(() => list);
  if (from !== undefined) taps.beginRowTap(on, from);
  [, list] = lists;
  expect(taps.allowRowTap('session:a', press)).toBe(counts);
});
