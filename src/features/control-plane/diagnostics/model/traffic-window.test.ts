import { expect, it } from 'vitest';
import { createTrafficWindow } from './traffic-window';

it('has room for 128 rows: the smallest become one for each direction', () => {
  const window = createTrafficWindow();
  for (let number = 1; number <= 130; number++) window.add('lan', number === 3 ? 'up' : 'down', `x${number}`, number, 5000);
  const rows = window.close(5300)?.rows ?? [];
  expect([rows.length, rows[0]?.category, rows[125]?.category]).toEqual([128, 'x130', 'x5']);
  expect(rows.slice(126)).toEqual([
    { route: 'unknown', category: 'other', dir: 'up', bytes: 3, count: 1 },
    { route: 'unknown', category: 'other', dir: 'down', bytes: 7, count: 3 },
  ]);
  expect(window.close(6000)).toBeUndefined();
});
