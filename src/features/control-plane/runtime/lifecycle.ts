// Everything that one running generation must give back: start hooks, timers, subscriptions.
//
//   constructed ──start──▶ started ──dispose──▶ disposed
//        └───────────────dispose───────────────────▲
//
// Disposal has two halves. The first stops all work at once; the second releases, newest first, and runs every step.
import type { Clock } from '../../../../lib/clock';
import { abortError, codedError } from '../../../../lib/coded-error';
import { createScope, runAll } from '../../../../lib/scope';

export type Release = () => void;
export type RuntimePhase = 'constructed' | 'started' | 'disposed';

/** Runs when the generation starts; what it answers runs at disposal. */
export type StartHook = () => Release | undefined;

/** Stops what the generation holds and answers the function that releases it. */
type Retire = () => Release;

export interface RuntimeLifecycle {
  readonly signal: AbortSignal;
  /** The clock of all services of the generation: its timers end with it, and none can be set afterwards. */
  readonly clock: Clock;
  readonly phase: RuntimePhase;
  readonly disposed: boolean;
  own(cleanup: Release): Release;
  /** Hooks run by place, and in the order of registration within a place. Once started, a hook runs at once. */
  onStart(hook: StartHook, place?: number): void;
  start(retire?: Retire): void;
  prepareDispose(retire?: Retire): Release;
  dispose(retire?: Retire): void;
  counts(): { readonly subscriptions: number; readonly timers: number; readonly phase: RuntimePhase };
}

const nothing = () => undefined;

export function createRuntimeLifecycle(clock: Clock): RuntimeLifecycle {
  const owned = createScope();
  const timers = new Set<Release>();
  const controller = new AbortController();
  let hooks: { readonly hook: StartHook; readonly place: number }[] = [];
  let phase: RuntimePhase = 'constructed';

  const lifecycle: RuntimeLifecycle = {
    signal: controller.signal,
    clock: {
      wall: clock.wall,
      monotonic: clock.monotonic,
      schedule(run, ms) {
        if (lifecycle.disposed) throw codedError('runtime_disposed');
        const cancel = () => {
          if (timers.delete(cancel)) stop();
        };
        const stop = clock.schedule(() => {
          if (timers.delete(cancel) && !lifecycle.disposed) run();
        }, ms);
        timers.add(cancel);
        return cancel;
      },
    },
    get phase() {
      return phase;
    },
    get disposed() {
      return phase === 'disposed';
    },
    own: owned.own,
    onStart(hook, place = 0) {
      if (phase === 'constructed') hooks.push({ hook, place });
      else if (phase === 'started') begin(hook);
    },
    start(retire) {
      if (phase === 'disposed') throw codedError('runtime_disposed');
      if (phase === 'started') return;
      phase = 'started';
      const waiting = hooks.sort((a, b) => a.place - b.place);
      hooks = [];
      try {
        for (const { hook } of waiting) {
          if (lifecycle.disposed) return;
          begin(hook);
        }
      } catch (error) {
        runQuietly(() => {
          lifecycle.dispose(retire);
        });
        throw error;
      }
    },
    prepareDispose(retire = () => nothing) {
      if (phase === 'disposed') return nothing;
      phase = 'disposed';
      hooks = [];
      const releaseOwned = owned.detach();
      let release: Release;
      try {
        release = retire();
      } catch (error) {
        release = () => {
          throw error;
        };
      }
      let finished = false;
      return () => {
        if (finished) return;
        finished = true;
        const abort = () => {
          controller.abort(abortError('runtime_disposed'));
        };
        runAll([release, abort, ...timers, releaseOwned], 'runtime_dispose_failed');
      };
    },
    dispose(retire) {
      lifecycle.prepareDispose(retire)();
    },
    counts: () => ({ subscriptions: owned.size, timers: timers.size, phase }),
  };

  const begin = (hook: StartHook) => {
    const cleanup = hook();
    if (cleanup !== undefined) owned.own(cleanup);
  };
  return lifecycle;
}

function runQuietly(run: () => void): void {
  try {
    run();
  } catch {
    // The caller reports the failure that came first.
  }
}
