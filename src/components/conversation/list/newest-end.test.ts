import { expect, it } from 'vitest';
import { createNewestEnd } from './newest-end';

it.each([
  ['nobody touches it', 'grow 400, grow -100, grow 60', true, 0],
  ['the reader goes up', 'up 200, rest', false, 200],
  ['he goes up a little while it grows', 'up 20, grow 300, up 20, grow 100, rest', true, 0],
  ['he goes on before he has rested', 'up 40, up 60, rest', false, 100],
  ['he comes back to the end', 'up 200, up -200', true, 0],
  ['he comes back near it', 'up 200, up -150, rest', true, 50],
  ['he comes back to where the end was', 'up 200, grow 300, up -200, rest', false, 300],
  ['something opens where he taps', 'open, grow 40, grow 200, rest', false, 240],
  ['it closes again', 'open, grow 240, rest, grow -240, rest', true, 0],
  ['he asks for the end', 'up 500, press, grow 300', true, 0],
])('%s (%s): follows %s, %d points from the end', (_what, story, follows, below) => {
  let resting: (() => void) | undefined;
  const end = createNewestEnd((run) => {
    resting = run;
    return () => {
      resting = undefined;
    };
  });
  let place = { above: 1000, below: 0 };
  const move = (up: number, grown: number, byReader: boolean) => {
    place = { above: place.above - up, below: place.below + up + grown };
    end.moved(place, byReader);
  };
  const toEnd = () => {
    place = { above: place.above + place.below, below: 0 };
  };
  const steps: Readonly<Record<string, (by: number) => void>> = {
    up: (by) => {
      move(by, 0, true);
    },
    grow: (by) => {
      move(end.isFollowed() ? -by : 0, by, false);
    },
    rest: () => {
      const run = resting;
      resting = undefined;
      run?.();
    },
    open: end.letGo,
    press: () => {
      end.follow();
      toEnd();
    },
  };
  end.watch(toEnd);
  move(0, 0, false);
  for (const step of story.split(', ')) {
    const [what = '', by] = step.split(' ');
    steps[what]?.(Number(by));
  }
  expect([end.isFollowed(), end.isInSight(), place.below]).toEqual([follows, follows, below]);
});
