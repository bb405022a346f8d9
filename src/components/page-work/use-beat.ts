import { useEffect, useEffectEvent } from 'react';
import { wait } from '../../../lib/clock';
import { abortError } from '../../../lib/coded-error';
import { clock } from '../../platform/clock';

/**
 * Repeats `act`, each time so many milliseconds after the last one has ended; with `false` it rests. The pause may depend on how long this
 * has gone on.
 */
export function useBeat(act: () => Promise<unknown>, every: number | ((passedMs: number) => number) | false): void {
  const beat = useEffectEvent(act);
  useEffect(() => {
    if (every === false) return undefined;
    const life = new AbortController();
    const since = clock.monotonic();
    const go = async () => {
      for (;;) {
        await wait(clock, typeof every === 'number' ? every : every(clock.monotonic() - since), life.signal);
        // Whoever beats tells a failure where it can be seen.
        await beat().catch(() => undefined);
      }
    };
    go().catch(() => undefined);
    return () => {
      life.abort(abortError('request_aborted'));
    };
  }, [every]);
}
