import { useEffect, useEffectEvent } from 'react';
import { clock } from '../../platform/clock';

/** Runs once, when a request has been on display for `ms`. */
export function useTimeLimit(requestId: string, ms: number | undefined, isShown: boolean, onOver: () => void): void {
  const end = useEffectEvent(onOver);
  useEffect(() => {
    if (ms === undefined || !isShown) return undefined;
    return clock.schedule(() => {
      end();
    }, ms);
  }, [requestId, ms, isShown]);
}
