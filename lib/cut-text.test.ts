import { expect, it } from 'vitest';
import { capStart, capText, firstUnits } from './cut-text';

it('shortens to what there is room for, without half an emoji', () => {
  expect([capText('ab😀', 4), capText('ab😀c', 4), capText('ab😀c', 3), capStart('😀bc', 3), capStart('a😀bc', 4)]).toEqual([
    'ab😀',
    'ab…',
    'ab…',
    '…bc',
    '…bc',
  ]);
  expect([firstUnits('ab😀', 4), firstUnits('ab😀', 3), firstUnits('ab', 3)]).toEqual(['ab😀', 'ab', 'ab']);
});
