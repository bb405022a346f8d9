import { useEffect, useState } from 'react';
import { clock } from '../../platform/clock';

/** Something that is said for a moment, and then no more. */
export function useBriefly<Said>(): readonly [said: Said | null, say: (said: Said, ms: number) => void] {
  const [now, setNow] = useState<{ readonly said: Said; readonly ms: number } | null>(null);
  useEffect(
    () =>
      now === null
        ? undefined
        : clock.schedule(() => {
            setNow(null);
          }, now.ms),
    [now],
  );
  return [
    now?.said ?? null,
    (said, ms) => {
      setNow({ said, ms });
    },
  ];
}
