// What is stored of a computer is read while the way to it is still being looked for, so that the first stream need not wait.
import { abortError } from '../../../../lib/coded-error';
import type { RequestBudget } from '../../../../lib/request-budget';

interface SeedOptions<Contents> {
  /** That of the recovery attempt. */
  readonly budget: RequestBudget;
  /** Whether the attempt still belongs to the state of the moment. */
  readonly current: () => boolean;
  /** Hears of every change of the state; the result stops it. */
  readonly subscribe: (listener: () => void) => () => void;
  readonly read: (signal: AbortSignal) => Promise<Contents>;
}

export interface StartupCheckpointSeed<Contents> {
  /** Once only: the contents, undefined within if they could not be read. Undefined itself when the seed no longer counts. */
  take(taker: RequestBudget, isValid: () => boolean): Promise<{ readonly value: Contents | undefined } | undefined>;
  cancel(): void;
}

export function createStartupCheckpointSeed<Contents>(options: SeedOptions<Contents>): StartupCheckpointSeed<Contents> {
  const { budget, current, subscribe, read } = options;
  const controller = new AbortController();
  const own = budget.child([controller.signal]);
  let isTaken = false;

  const isCurrent = () => !controller.signal.aborted && !budget.signal.aborted && !own.signal.aborted && current();
  const cancel = () => {
    controller.abort(abortError('request_aborted'));
  };
  const unsubscribe = subscribe(() => {
    if (!isCurrent()) cancel();
  });
  const readNow = async (): Promise<Contents | undefined> => {
    try {
      return isCurrent() ? await read(own.signal) : undefined;
    } catch {
      // The stream then starts without it, as it would on a new phone.
      return undefined;
    } finally {
      unsubscribe();
      own.dispose();
    }
  };
  const contents = readNow();

  return {
    cancel,
    async take(taker, isValid) {
      taker.remaining();
      if (!isTaken && isCurrent() && isValid()) {
        isTaken = true;
        const value = await taker.run(() => contents);
        if (isCurrent() && isValid()) {
          own.remaining();
          return { value };
        }
      }
      cancel();
      return undefined;
    },
  };
}
