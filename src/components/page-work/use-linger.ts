import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';

/** What is true stays true for so long, until it has been seen to end. */
export function useLinger(isOn: boolean, ms: number): boolean {
  const [lingers, setLingers] = useState(isOn);
  if (isOn && !lingers) setLingers(true);
  useEffect(() => {
    if (isOn) return undefined;
    return clock.schedule(() => {
      setLingers(false);
    }, ms);
  }, [isOn, ms]);
  return lingers;
}
