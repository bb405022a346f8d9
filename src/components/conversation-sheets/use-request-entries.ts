import { useCallback, useState } from 'react';
import type { AskEntry } from './ask-entries';

type Change = (entry: AskEntry) => AskEntry;

/** The entries of one request. Another request never sees them, not even in its first frame. */
export function useRequestEntries(requestId: string, first: () => readonly AskEntry[]) {
  const [kept, setKept] = useState(() => ({ requestId, entries: first() }));
  const current = kept.requestId === requestId ? kept : { requestId, entries: first() };
  if (current !== kept) setKept(current);
  const change = useCallback(
    (at: number, make: Change) => {
      setKept((known) =>
        known.requestId === requestId
          ? { ...known, entries: known.entries.map((entry, place) => (place === at ? make(entry) : entry)) }
          : known,
      );
    },
    [requestId],
  );
  return [current.entries, change] as const;
}
