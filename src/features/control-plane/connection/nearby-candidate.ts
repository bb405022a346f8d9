import type { Clock } from '../../../../lib/clock';

/** What the candidate answers if it does so in time; else null. The candidate itself goes on. */
export function nearbyCandidate<T>(
  clock: Pick<Clock, 'schedule'>,
  candidate: Promise<T>,
  waitMs: number,
  signal: AbortSignal,
): Promise<T | null> {
  if (signal.aborted) return Promise.resolve(null);
  return new Promise((resolve) => {
    const finish = (value: T | null) => {
      cancel();
      signal.removeEventListener('abort', leave);
      resolve(value);
    };
    const leave = () => {
      finish(null);
    };
    const cancel = clock.schedule(leave, waitMs);
    signal.addEventListener('abort', leave, { once: true });
    candidate.then(finish, leave);
  });
}
