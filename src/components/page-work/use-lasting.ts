import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';

/** Whether something has held for `ms`. If it has a name, another name begins anew. `already`: it counts so at the first drawing. */
export function useLasting(holds: boolean | string, ms: number, already: boolean): boolean {
  const [lasting, setLasting] = useState(already && holds);
  useEffect(() => {
    if (holds === false) return undefined;
    const stop = clock.schedule(() => {
      setLasting(holds);
    }, ms);
    return () => {
      stop();
      setLasting(false);
    };
  }, [holds, ms]);
  return holds !== false && lasting === holds;
}
