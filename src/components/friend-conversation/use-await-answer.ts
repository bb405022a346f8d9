import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';
import { useBeat } from '../page-work/use-beat';

const BEAT_MS = 5000;
/** How long after the last word the next one is still awaited. */
const PATIENCE_MS = 120_000;

/** Nothing announces an answer: after the user has written, the page looks for it, and then for the next. `newest` names the last one. */
export function useAwaitAnswer(look: () => Promise<unknown>, isSeen: boolean, newest: string | undefined) {
  const [isAwaiting, setAwaiting] = useState(false);
  useEffect(
    () =>
      isAwaiting
        ? clock.schedule(() => {
            setAwaiting(false);
          }, PATIENCE_MS)
        : undefined,
    [isAwaiting, newest],
  );
  useBeat(look, isSeen && isAwaiting && BEAT_MS);
  return {
    isAwaiting,
    awaitAnswer() {
      setAwaiting(true);
    },
  };
}
