// A clock that stands still until a test or a simulation moves it.
import type { Clock } from './clock';

export interface ManualClock extends Clock {
  /** Moves both clocks on, running due timers in order and letting promises settle after each. */
  advance(ms: number): Promise<void>;
  /** Sets the wall clock forward or back, as a user or the network would; timers do not notice. */
  jumpWall(ms: number): void;
  /** How many timers wait. */
  pending(): number;
  /** Lets every promise that can settle without time settle. */
  settle(): Promise<void>;
}

interface Timer {
  readonly due: number;
  readonly order: number;
  readonly run: () => void;
}

const host = globalThis as { setImmediate?: (run: () => void) => unknown };
const afterMicrotasks = () =>
  new Promise<void>((resolve) => {
    if (host.setImmediate === undefined) setTimeout(resolve, 0);
    else host.setImmediate(resolve);
  });

export function createManualClock(startWall = Date.UTC(2027, 0, 1)): ManualClock {
  const timers = new Set<Timer>();
  let now = 0;
  let wallOffset = startWall;
  let order = 0;

  const nextDue = (limit: number) => {
    let next: Timer | undefined;
    for (const timer of timers) {
      if (timer.due > limit) continue;
      if (next === undefined || timer.due < next.due || (timer.due === next.due && timer.order < next.order)) next = timer;
    }
    return next;
  };

  return {
    wall: () => wallOffset + now,
    monotonic: () => now,
    schedule(run, ms) {
      const timer: Timer = { due: now + Math.max(0, ms), order: order++, run };
      if (Number.isFinite(timer.due)) timers.add(timer);
      return () => {
        timers.delete(timer);
      };
    },
    async advance(ms) {
      const end = now + ms;
      await afterMicrotasks();
      for (let timer = nextDue(end); timer !== undefined; timer = nextDue(end)) {
        timers.delete(timer);
        now = Math.max(now, timer.due);
        timer.run();
        await afterMicrotasks();
      }
      now = end;
    },
    jumpWall(ms) {
      wallOffset += ms;
    },
    pending: () => timers.size,
    settle: afterMicrotasks,
  };
}
