import { Children, isValidElement, type ReactNode } from 'react';
import { expect, it } from 'vitest';
import { readInk } from './ink';
import { waveChildren } from './wave-children';

const ink = readInk('#fff');
const inks = { link: ink, feedback: ink, text: ink };

it('colours the words of a link, and leaves what is drawn between them', () => {
  const formula = <svg key="formula" />;
  const painted = waveChildren(['为什么 ', formula, '久'], { progress: 0.12, reduced: false }, inks);
  expect(Children.map(painted, (part) => (typeof part === 'object' ? 'drawn' : part))).toEqual([
    'drawn',
    'drawn',
    'drawn',
    ' ',
    'drawn',
    'drawn',
  ]);
});

it('keeps the elements that a finger has come down on', () => {
  const link = [<b key="name">泡茶</b>, ' 计时'];
  const keysOf = (painted: ReactNode) =>
    Children.toArray(painted).flatMap((part) => (isValidElement(part) && part.type === 'b' ? part.key : []));
  expect(keysOf(waveChildren(link, { progress: 0.12, reduced: false }, inks))).toEqual(keysOf(waveChildren(link, null, inks)));
});
