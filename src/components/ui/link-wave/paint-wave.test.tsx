import { Children } from 'react';
import { expect, it } from 'vitest';
import { readInk } from './ink';
import { paintWave } from './paint-wave';

it('colours the words of a link, and leaves what is drawn between them', () => {
  const ink = readInk('#fff');
  const formula = <svg key="formula" />;
  const painted = paintWave(['为什么 ', formula, '久'], { progress: 0.12, reduced: false }, { link: ink, feedback: ink, text: ink });
  expect(Children.map(painted, (part) => (typeof part === 'object' ? 'drawn' : part))).toEqual([
    'drawn',
    'drawn',
    'drawn',
    ' ',
    'drawn',
    'drawn',
  ]);
});
