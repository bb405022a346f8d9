// The browser tells of a step back only after it was taken. So the step is taken forward again, and the router hears of neither.
// On the first page of all there is nothing to step back to: there the button leaves the app, whatever is open.
import { useEffect, useEffectEvent } from 'react';
import type { UseBackButton } from './port';

const takers: (() => void)[] = [];
let isReturning = false;

window.addEventListener(
  'popstate',
  (event) => {
    const taker = takers.at(-1);
    if (!isReturning && taker === undefined) return;
    event.stopImmediatePropagation();
    isReturning = !isReturning;
    if (!isReturning) return;
    window.history.forward();
    taker?.();
  },
  { capture: true },
);

export const useBackButton: UseBackButton = (onBack) => {
  const take = useEffectEvent(() => onBack?.());
  const taken = onBack !== undefined;
  useEffect(() => {
    if (!taken) return undefined;
    const taker = () => {
      take();
    };
    takers.push(taker);
    return () => {
      takers.splice(takers.indexOf(taker), 1);
    };
  }, [taken]);
};

/** The browser's own button does it by itself. */
export const leaveApp: (() => void) | undefined = undefined;
