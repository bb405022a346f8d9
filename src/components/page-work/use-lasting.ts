import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';

/** Whether something has held for so long; what has a name begins anew with another one. `already`: when the part begins, it has. */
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
