import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';

/** The time, as it was last drawn. It goes on only while something that runs is shown. */
export function useNow(running: boolean, everyMs = 1000): number {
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
  return now;
}
