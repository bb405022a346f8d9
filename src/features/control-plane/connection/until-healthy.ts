import type { Core } from '../runtime/core';
import { isHealthy } from './model/healthy-road';

/** Settles when calls get through, events arrive and the app is in step, or when the signal aborts. */
export const untilHealthy = ({ read, subscribe }: Pick<Core, 'read' | 'subscribe'>, signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    const check = () => {
      if (!signal.aborted && !isHealthy(read())) return;
      endWatch();
      signal.removeEventListener('abort', check);
      resolve();
    };
    const endWatch = subscribe(check);
    signal.addEventListener('abort', check);
    check();
  });
