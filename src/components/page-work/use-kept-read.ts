import { useRef } from 'react';
import { useCore } from '../shell/app-core';
import type { Read } from './reading';
import { useRead, type Reading } from './use-read';

interface KeptReading<Data> extends Reading<Data> {
  /** As `change`, and who comes back to the page finds it there, too. */
  keep: Reading<Data>['change'];
}

/**
 * As `useRead`, and what was read under this name before is there at once: for the same account, computer and workspace, as long as the
 * app runs.
 */
export function useKeptRead<Data>(name: string, read: Read<Data>, wanted: boolean): KeptReading<Data> {
  const { lastAnswers } = useCore();
  /** Of whoever owns what is shown. */
  const keeper = useRef(lastAnswers.keeper(name));
  const reading: Read<Data> = async (signal, shown) => {
    const keep = lastAnswers.keeper(name);
    const answer = await read(signal, shown);
    keep(answer);
    keeper.current = keep;
    return answer;
  };
  const kept = useRead(reading, wanted, lastAnswers.get(name) as Data | undefined);
  return {
    ...kept,
    keep(update) {
      kept.change((now) => {
        const data = update(now);
        if (data !== null) keeper.current(data);
        return data;
      });
    },
  };
}
