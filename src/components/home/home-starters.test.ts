import { expect, it } from 'vitest';
import { pickHomeSubtitle } from './home-starters';

it('shows another idea each time, also when chance insists', () => {
  const [first, second, third] = [0.999, 0.999, 0.999].map((number) => pickHomeSubtitle(() => number).label);
  expect([first === second, first === third]).toEqual([false, true]);
});
