import { expect, it } from 'vitest';
import type { ChatRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { lookAround, openWindow, withRows } from './list-window';

const row = (id: number | string): ChatRow => ({ kind: 'user', id: String(id), parts: [] });
const rows = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => row(from + index));
type Window = ReturnType<typeof openWindow>;
const shown = ({ made, from, to }: Window) => made.items.slice(from, to).map(({ id }) => id);

const HEIGHT = 200;
const first = rows(0, 100);
/** Somebody has come to the oldest row. */
function readUp(known: readonly ChatRow[]): Window {
  let window = openWindow(known, false);
  for (let step = 0; step < 100; step++) {
    window = lookAround(window, { above: 0, below: (window.to - window.from) * HEIGHT - 800 }, () => HEIGHT);
  }
  return window;
}

it.each<[string, readonly ChatRow[], (before: string[]) => string[]]>([
  ['older rows come', [...rows(-50, 0), ...first], (before) => before],
  ['older rows join the oldest one', [...rows(-50, 0), row('0+'), ...first.slice(1)], (before) => ['0+', ...before.slice(1)]],
  ['newer rows come', [...first, ...rows(100, 105)], (before) => before],
  ['the oldest rows go', first.slice(2), (before) => before.slice(2)],
  ['nothing is left of it', rows(200, 300), () => rows(292, 300).map(({ id }) => id)],
])('what is on the page stays there when %s', (_what, now, expected) => {
  const window = readUp(first);
  expect(shown(window)[0]).toBe('0');
  expect(shown(withRows(window, now, false))).toEqual(expected(shown(window)));
});

it('comes to rest with two rows of one id, wherever they stand', () => {
  for (const twin of [0, 59, 60, 61, 98]) {
    const twins = first.with(twin, row(99));
    const window = withRows(openWindow(first, false), twins, false);
    expect(withRows(window, twins, false)).toBe(window);
    expect(shown(window).length).toBeGreaterThan(0);
    expect(shown(readUp(twins))[0]).toBe(twins[0]?.id);
  }
});
