import { useEffect, useEffectEvent, useRef } from 'react';
import { sameFact } from '../../../lib/same-fact';
import { useKeptRead } from '../page-work/use-kept-read';

/** As `useKeptRead`, and `markRead` hears of what was read, once the user is looking. What is read again without news is no news. */
export function useSeenRead<Data>(
  name: string,
  { read, wanted, isSeen }: { readonly read: () => Promise<Data>; readonly wanted: boolean; readonly isSeen: boolean },
  markRead: (seen: Data) => Promise<unknown>,
) {
  const isMarked = useRef(false);
  const reading = useKeptRead<Data>(
    name,
    async (_signal, shown) => {
      const next = await read();
      return isMarked.current && shown !== null && sameFact(next, shown) ? shown : next;
    },
    wanted,
  );
  const { data } = reading;
  /** At first what an earlier visit has read: others may have written since, and nobody has seen that yet. */
  const marked = useRef(data);
  const mark = useEffectEvent(async (seen: Data) => {
    marked.current = seen;
    isMarked.current = true;
    // Told again with the next answer.
    await markRead(seen).catch(() => (isMarked.current = false));
  });
  useEffect(() => {
    // What has come while the user was elsewhere is not read before they are back.
    if (isSeen && data !== null && marked.current !== data) void mark(data);
  }, [isSeen, data]);
  return reading;
}
