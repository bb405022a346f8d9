import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';

/** Whether something has held for so long. `already`: when the part begins, it has. */
export function useLasting(holds: boolean, ms: number, already: boolean): boolean {
  const [lasts, setLasts] = useState(holds && already);
  useEffect(() => {
    if (!holds) return undefined;
    const stop = clock.schedule(() => {
      setLasts(true);
    }, ms);
    return () => {
      stop();
      setLasts(false);
    };
  }, [holds, ms]);
  return lasts && holds;
}
