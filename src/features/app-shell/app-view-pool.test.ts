import { expect, it } from 'vitest';
import { createAppViews } from './app-view-pool';

it('keeps the last three apps with their titles and empties itself for another owner', () => {
  const pool = createAppViews().getState;
  pool().bindOwner('first');
  pool().open('a', '记账');
  for (const id of ['b', 'c', 'd', '']) pool().open(id);
  expect(pool()).toMatchObject({ order: ['d', 'c', 'b'], names: { b: '应用', c: '应用', d: '应用' }, activeId: 'd', activation: 4 });

  pool().open('b', '日程');
  pool().close();
  pool().open('b');
  expect(pool()).toMatchObject({ order: ['b', 'd', 'c'], names: { b: '日程' }, activeId: 'b', activation: 6, generation: 0 });

  pool().bindOwner('first');
  expect(pool().order).toHaveLength(3);
  pool().bindOwner('second');
  expect(pool()).toMatchObject({ order: [], names: {}, activeId: null, generation: 1, activation: 6 });
});
