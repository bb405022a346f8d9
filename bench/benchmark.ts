import { middle } from '../tests/middle';

export interface Figure {
  readonly figure: string;
  readonly ours: number;
  /** What the peer took in the same run; absent for a count. */
  readonly peer?: number;
  /** The largest ratio (or count) that is good enough; with `atLeast` the smallest. */
  readonly goal?: number;
  readonly atLeast?: boolean;
}

export interface Measuring {
  /** The full size, or the tiny one when the run only proves that the benchmark still works. */
  size(full: number, tiny: number): number;
  readonly tiny: boolean;
  /** Counts come first: bytes, rows, requests. Then times, each beside a peer measured in the same run. */
  report(figure: Figure): void;
}

/** One file each, named as it is called: `npm run bench -- <name>`. */
export interface Benchmark {
  readonly about: string;
  /** Needs a browser or more than a second even when tiny: left out of the smoke test. */
  readonly heavy?: boolean;
  run(measuring: Measuring): Promise<void>;
}

/**
 * Milliseconds of both, run in turn. What other programs take from the machine differs from round to round, the work does not: so
 * the best of each counts.
 */
export function race(rounds: number, ours: () => unknown, peer: () => unknown) {
  const time = (run: () => unknown) => {
    const start = performance.now();
    run();
    return performance.now() - start;
  };
  const best = { ours: Infinity, peer: Infinity };
  for (let round = 0; round < rounds; round++) {
    best.ours = Math.min(best.ours, time(ours));
    best.peer = Math.min(best.peer, time(peer));
  }
  return best;
}

/** The median time of `run` in milliseconds, after one run to warm up. */
export async function median(times: number, run: () => unknown): Promise<number> {
  const took: number[] = [];
  for (let turn = 0; turn <= times; turn++) {
    const start = performance.now();
    await run();
    if (turn > 0) took.push(performance.now() - start);
  }
  return middle(took);
}
