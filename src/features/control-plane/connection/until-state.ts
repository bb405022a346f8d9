import type { RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';

/** Settles when the state is as asked for, or when the signal aborts. */
export const untilState = (
  { read, subscribe }: Pick<Core, 'read' | 'subscribe'>,
  holds: (state: RuntimeData) => boolean,
  signal: AbortSignal,
): Promise<void> =>
  new Promise((resolve) => {
    const check = () => {
      if (!signal.aborted && !holds(read())) return;
      endWatch();
      signal.removeEventListener('abort', check);
      resolve();
    };
    const endWatch = subscribe(check);
    signal.addEventListener('abort', check);
    check();
  });
