import { expect, it } from 'vitest';
import { setFormula } from './set-formula';

it('sets a formula', () => {
  expect(setFormula(String.raw`\frac{1}{2}`, true)).toContain('katex-display');
});

it.each([
  ['is nested too deeply', '{'.repeat(2400) + 'x<y' + '}'.repeat(2400)],
  ['is too long', 'x<y+'.repeat(20_000)],
  ['has too many parts', `x<y${'é'.repeat(2900)}`],
  ['multiplies itself', String.raw`\def\a{${'x<y'.repeat(300)}}` + String.raw`\a `.repeat(480)],
])('leaves as it was written what %s', (_what, source) => {
  // Of the processor: the clock would count other programs as well.
  const start = process.cpuUsage();
  expect(setFormula(source, true)).toBe(source.replaceAll('<', '&lt;'));
  expect(process.cpuUsage(start).user).toBeLessThan(1_000_000);
});
