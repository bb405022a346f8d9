// Everything that must be given back: timers, subscriptions, connections. Owners close in reverse order, and every step runs.

interface Scope {
  /** Keeps a cleanup until the scope ends. The result runs it early, once. After the end it runs at once. */
  own(cleanup: () => void): () => void;
  /** Ends the scope now, so that nothing new is kept, and answers the function that releases what it held. */
  detach(): () => void;
  /** Ends and releases in one step. */
  close(): void;
  /** How many cleanups are held. */
  readonly size: number;
}

/** Failures of a release are gathered into one aggregate error. */
export function createScope(): Scope {
  const held = new Set<() => void>();
  let ended = false;

  const scope: Scope = {
    own(cleanup) {
      const once = () => {
        if (held.delete(once)) cleanup();
      };
      held.add(once);
      if (ended) once();
      return once;
    },
    detach() {
      ended = true;
      return () => {
        runAll([...held].reverse(), 'scope_release_failed');
      };
    },
    close() {
      scope.detach()();
    },
    get size() {
      return held.size;
    },
  };
  return scope;
}

/** Runs every step in order, also after a failure; then throws all failures together. */
export function runAll(steps: readonly (() => void)[], failure: string): void {
  const errors: unknown[] = [];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      errors.push(error);
    }
  }
  if (errors.length > 0) throw new AggregateError(errors, failure);
}
