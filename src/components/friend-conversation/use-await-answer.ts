import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';
import { useBeat } from '../page-work/use-beat';

const BEAT_MS = 5000;
/** So long after the last word one still waits for the next. */
const PATIENCE_MS = 120_000;

/** An answer does not announce itself: whoever has written waits for it, and then for the next one. `newest` names the last word. */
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
