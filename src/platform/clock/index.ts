// The phone's two clocks and its timers, for the composition root to hand on. Nothing else reads the system's time.
import type { Clock } from '../../../lib/clock';

/** A script's timer for a longer time than this goes off at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

export const clock: Clock = {
  wall: () => Date.now(),
  monotonic: () => performance.now(),
  schedule(run, ms) {
    let timer: ReturnType<typeof setTimeout>;
    const wait = (left: number) => {
      timer =
        left > LONGEST_TIMER_MS
          ? setTimeout(() => {
              wait(left - LONGEST_TIMER_MS);
            }, LONGEST_TIMER_MS)
          : setTimeout(run, left);
    };
    wait(ms);
    return () => {
      clearTimeout(timer);
    };
  },
};
