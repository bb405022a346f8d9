import { expect, it } from 'vitest';
import { sameFact } from './same-fact';

const nested = (depth: number, end: unknown) => {
  let value = end;
  for (let level = 0; level < depth; level++) value = level % 2 === 0 ? { next: value } : [value];
  return value;
};

it.each([
  [{ a: 1, b: [{ c: null }] }, { b: [{ c: null }], a: 1 }, true],
  [{ a: 1 }, { a: 1, b: 2 }, false],
  [{ a: 1, b: 2 }, { a: 1, c: 2 }, false],
  [{ a: undefined }, { b: undefined }, false],
  [{ constructor: 1 }, {}, false],
  [[1, 2], [2, 1], false],
  [[1], [1, 1], false],
  [[], {}, false],
  [{}, null, false],
  ['1', 1, false],
  [nested(100_000, 1), nested(100_000, 1), true],
  [nested(100_000, 1), nested(100_000, 2), false],
])('compares what two JSON values say (case %#)', (a, b, isSame) => {
  expect([sameFact(a, b), sameFact(b, a)]).toEqual([isSame, isSame]);
});
