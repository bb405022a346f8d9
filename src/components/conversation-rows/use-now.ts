import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';
import { useOrvoStore } from '../shell/app-core';

/** The time at the computer, as it was last drawn. It goes on only while something that runs is shown. */
export function useNow(running: boolean, everyMs = 1000): number {
  const aheadMs = useOrvoStore((state) => state.computerAheadMs);
  const [now, setNow] = useState(clock.wall);
  useEffect(() => {
    if (!running) return undefined;
    let stop = () => undefined as void;
    const tick = () => {
      setNow(clock.wall());
      stop = clock.schedule(tick, everyMs);
    };
    tick();
    return () => {
      stop();
    };
  }, [running, everyMs]);
  return now + aheadMs;
}
