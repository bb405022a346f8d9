import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import { createReading, type Answer, type Read } from './reading';

export interface Reading<Data> extends Answer<Data> {
  again(): Promise<void>;
  /** Takes in what an action has brought: it is newer than every read under way. */
  change(update: (now: Answer<Data>) => Data | null): void;
}

/**
 * Reads whenever it becomes wanted, and stops with the part that asks. What belongs to an account, a person or a group is drawn
 * under its key: another one begins anew.
 */
export function useRead<Data>(read: Read<Data>, wanted: boolean, known?: Data): Reading<Data> {
  const [reading] = useState(() => createReading(known));
  const again = () => reading.read(read);
  const begin = useEffectEvent(() => void again());
  useEffect(() => reading.end, [reading]);
  useEffect(() => {
    if (wanted) begin();
  }, [wanted]);
  const answer = useSyncExternalStore(reading.subscribe, reading.answer);
  const isAboutToBegin = wanted && answer.data === null && answer.error === null;
  return { ...answer, loading: answer.loading || isAboutToBegin, again, change: reading.change };
}
