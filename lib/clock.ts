// Time as the app sees it: two clocks and one kind of timer. Nothing but the platform's clock reads the system's.
import { abortReason } from './coded-error';

/** Lengths of time in milliseconds. */
export const MINUTE = 60_000;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

export interface Clock {
  /** Milliseconds since the Unix epoch. The user or the network may set it forward or back. */
  wall(): number;
  /** Milliseconds from an arbitrary start. Never goes back; stands still while the phone sleeps. */
  monotonic(): number;
  /** Runs `run` once after `ms`; the result cancels it and may be called at any time. */
  schedule(run: () => void, ms: number): () => void;
}

export interface Moment {
  readonly wall: number;
  readonly monotonic: number;
}

/** The present, on both clocks. */
export const momentOf = ({ wall, monotonic }: Pick<Clock, 'wall' | 'monotonic'>): Moment => ({ wall: wall(), monotonic: monotonic() });

/** Milliseconds since then, also when the phone has slept or its time was set forward. */
export const msSince = (clock: Pick<Clock, 'wall' | 'monotonic'>, { wall, monotonic }: Moment): number =>
  Math.max(clock.monotonic() - monotonic, clock.wall() - wall);

/** Settles after `ms`, or at once with the signal's reason when the signal aborts. */
export function wait(clock: Clock, ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const leave = () => {
      cancel();
      reject(abortReason(signal));
    };
    const cancel = clock.schedule(() => {
      signal?.removeEventListener('abort', leave);
      resolve();
    }, ms);
    if (signal?.aborted === true) leave();
    else signal?.addEventListener('abort', leave, { once: true });
  });
}
