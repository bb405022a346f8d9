// The phone's two clocks and its timers, for the composition root to hand on. Nothing else reads the system's time.
import type { Clock } from '../../../lib/clock';

export const clock: Clock = {
  wall: () => Date.now(),
  monotonic: () => performance.now(),
  schedule(run, ms) {
    const timer = setTimeout(run, ms);
    return () => {
      clearTimeout(timer);
    };
  },
};
