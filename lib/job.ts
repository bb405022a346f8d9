// The owner guard: what was begun for one account, computer or generation never ends up under another.
import { abortError } from './coded-error';

export interface Job {
  /** Hands on what a wait has answered: `take(await work)`. Throws the cancellation when the owner has changed meanwhile. */
  take<T>(value: T): T;
  /** For a catch clause: a failure of retired work is a cancellation; any other comes back as it is. */
  caught(error: unknown): unknown;
  readonly isCurrent: () => boolean;
}

export function startJob(isCurrent: () => boolean, code: string): Job {
  const check = () => {
    if (!isCurrent()) throw abortError(code);
  };
  check();
  return {
    isCurrent,
    take(value) {
      check();
      return value;
    },
    caught(error) {
      check();
      return error;
    },
  };
}
