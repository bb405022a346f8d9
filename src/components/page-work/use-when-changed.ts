import { useEffect, useEffectEvent, useRef } from 'react';

/** Does something whenever a fact has changed, and nothing at the beginning. */
export function useWhenChanged(fact: unknown, act: () => void): void {
  const known = useRef(fact);
  const follow = useEffectEvent(act);
  useEffect(() => {
    if (known.current !== fact) follow();
    known.current = fact;
  }, [fact]);
}
