import { useEffect, useEffectEvent, useRef } from 'react';
import { sameFact } from '../../../lib/same-fact';
import { useKeptRead } from '../page-work/use-kept-read';

/** As `useKeptRead`. Besides, `markRead` is told of what was read once the user is looking, but not of an answer that says nothing new. */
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
  /** At first what an earlier visit has read: whatever others have written since has still to be marked. */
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
