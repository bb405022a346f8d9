// One timer for everything that waits: the earliest wish counts, and whoever is woken too early asks again.
import type { Clock } from '../../../../lib/clock';

export interface Alarm {
  set(ms: number): void;
  clear(): void;
}

export function createAlarm(clock: Clock, ring: () => void): Alarm {
  let next: { readonly due: number; readonly cancel: () => void } | undefined;
  const clear = () => {
    next?.cancel();
    next = undefined;
  };
  return {
    clear,
    set(ms) {
      const due = clock.monotonic() + ms;
      if (next !== undefined && next.due <= due) return;
      clear();
      const run = () => {
        next = undefined;
        ring();
      };
      next = { due, cancel: clock.schedule(run, ms) };
    },
  };
}
