import { expect, it } from 'vitest';
import { createNewestEnd } from './newest-end';

/** What happens to a list of which the newest end is in sight. */
type Story = (list: { reader(up: number): void; grows(by: number): void; rests(): void; opens(): void; press(): void }) => void;

it.each<[string, boolean, Story]>([
  [
    'nobody touches it',
    true,
    ({ grows }) => {
      grows(400);
      grows(-100);
      grows(60);
    },
  ],
  [
    'the reader goes up',
    false,
    ({ reader, rests }) => {
      reader(200);
      rests();
    },
  ],
  [
    'he goes up a little while it grows, and rests',
    true,
    ({ reader, grows, rests }) => {
      reader(20);
      grows(300);
      rests();
    },
  ],
  [
    'he goes on before he has rested',
    false,
    ({ reader, rests }) => {
      reader(40);
      reader(60);
      rests();
    },
  ],
  [
    'he comes back to the end',
    true,
    ({ reader }) => {
      reader(200);
      reader(-200);
    },
  ],
  [
    'he reads near the end of what goes on growing',
    false,
    ({ reader, grows, rests }) => {
      reader(200);
      grows(300);
      rests();
    },
  ],
  [
    'something opens where he taps',
    false,
    ({ opens, grows, rests }) => {
      opens();
      grows(40);
      grows(200);
      rests();
    },
  ],
  [
    'it closes again',
    true,
    ({ opens, grows, rests }) => {
      opens();
      grows(240);
      rests();
      grows(-240);
      rests();
    },
  ],
  [
    'he asks for the end',
    true,
    ({ reader, press, grows }) => {
      reader(500);
      press();
      grows(300);
    },
  ],
])('%s: follows %s', (_what, follows, story) => {
  let resting: (() => void) | undefined;
  const end = createNewestEnd((run) => {
    resting = run;
    return () => {
      resting = undefined;
    };
  });
  let place = { above: 1000, below: 0 };
  const to = (change: Partial<typeof place>, byReader: boolean) => {
    place = { ...place, ...change };
    end.moved(place, byReader);
  };
  const toEnd = () => {
    place = { above: place.above + place.below, below: 0 };
  };
  end.watch(toEnd);
  to({}, false);
  story({
    reader(up) {
      to({ above: place.above - up, below: place.below + up }, true);
    },
    grows(by) {
      if (end.isFollowed()) to({ above: place.above + by }, false);
      else to({ below: place.below + by }, false);
    },
    rests() {
      const run = resting;
      resting = undefined;
      run?.();
    },
    opens: end.letGo,
    press() {
      end.follow();
      toEnd();
    },
  });
  expect([end.isFollowed(), end.isInSight(), place.below < 1]).toEqual([follows, follows, follows]);
});
