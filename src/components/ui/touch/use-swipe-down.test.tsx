import { act } from 'react';
import { Animated } from 'react-native';
import { expect, it, vi } from 'vitest';
import { createPage } from '../../../../tests/screens/page';
import { useSwipeDown } from './use-swipe-down';

const page = createPage();

function Pulled({ leave }: { readonly leave: () => void }) {
  const { head, offset } = useSwipeDown(leave);
  return <Animated.View {...head} aria-label="sheet" style={{ transform: [{ translateY: offset }] }} />;
}

it('stays under the finger when it is drawn anew meanwhile', () => {
  const [before, now] = [vi.fn<() => void>(), vi.fn<() => void>()];
  page.show(<Pulled leave={before} />);
  let time = 0;
  const move = (type: string, pageY: number) => {
    const event = new MouseEvent(type, { bubbles: true, buttons: type === 'mouseup' ? 0 : 1 });
    const told = { pageX: 10, pageY, timeStamp: (time += 100) };
    for (const [name, value] of Object.entries(told)) Object.defineProperty(event, name, { value });
    act(() => {
      page.named('sheet').dispatchEvent(event);
    });
  };
  move('mousedown', 0);
  move('mousemove', 10);
  move('mousemove', 60);
  expect(page.named('sheet').style.transform).toBe('translateY(50px)');
  page.show(<Pulled leave={now} />);
  move('mousemove', 110);
  expect(page.named('sheet').style.transform).toBe('translateY(100px)');
  move('mouseup', 110);
  expect([before.mock.calls.length, now.mock.calls.length]).toEqual([0, 1]);
});
