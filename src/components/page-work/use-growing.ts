import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';

/** Between two steps, for the user's touches. */
const PAUSE_MS = 30;

/** How many of them are drawn by now. All at once would hold up the app for seconds: they come a few at a time. */
export function useGrowing(count: number, step: number): number {
  const [shown, setShown] = useState(step);
  const isWhole = shown >= count;
  useEffect(() => {
    if (isWhole) return undefined;
    return clock.schedule(() => {
      setShown(shown + step);
    }, PAUSE_MS);
  }, [isWhole, shown, step]);
  return shown;
}
