import type { Random } from '../../../../lib/random';

interface BackoffOptions {
  readonly baseMs: number;
  readonly maxMs: number;
  /** Whoever lasted this long starts over with the shortest delay. */
  readonly stableMs: number;
  /** How far a delay may lie from its nominal value, as a part of it. */
  readonly jitter?: number;
}

/** Delays that double from one failure to the next. */
export function createEventBackoff({ baseMs, maxMs, stableMs, jitter = 0 }: BackoffOptions, random: Random) {
  let attempt = 0;
  return {
    nextDelay(): number {
      const delay = Math.min(maxMs, baseMs * 2 ** Math.min(attempt, 30));
      attempt++;
      return Math.max(0, Math.round(delay * (1 + jitter * (2 * random() - 1))));
    },
    markHealthy() {
      attempt = 0;
    },
    noteStable(startedAt: number, now: number) {
      if (now - startedAt >= stableMs) attempt = 0;
    },
    attempt: () => attempt,
  };
}
