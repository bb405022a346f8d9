// Time as it passes.
import type { Clock } from '../../lib/clock';

export const realClock: Clock = {
  wall: () => Date.now(),
  monotonic: () => performance.now(),
  schedule(run, ms) {
    const timer = setTimeout(run, ms);
    return () => {
      clearTimeout(timer);
    };
  },
};
