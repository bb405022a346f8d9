import { useEffect, useRef } from 'react';
import { clock } from '../../platform/clock';

/** What lies in front of a page goes a little later than its address. */
const REACHABLE_AFTER_MS = 100;

/** Whoever comes back to a page finds the focus where it was. Not in a field: on a phone its keyboard would rise. */
export function useFocusBack(path: string): void {
  const left = useRef(new Map<string, HTMLElement>());
  useEffect(() => {
    const places = left.current;
    const stop = clock.schedule(() => {
      if (document.activeElement === document.body) places.get(path)?.focus({ preventScroll: true });
    }, REACHABLE_AFTER_MS);
    const note = ({ target }: FocusEvent) => {
      if (target instanceof HTMLElement && target.closest('#root') !== null && !target.matches('input, textarea')) places.set(path, target);
    };
    document.addEventListener('focusin', note);
    return () => {
      stop();
      document.removeEventListener('focusin', note);
    };
  }, [path]);
}
