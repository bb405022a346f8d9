import { useCore } from '../shell/app-core';
import type { Read } from './reading';
import { useRead, type Reading } from './use-read';

/**
 * As `useRead`, and what was read under this name before is there at once: for the same account, computer and workspace, as long as the
 * app runs.
 */
export function useKeptRead<Data>(name: string, read: Read<Data>, wanted: boolean): Reading<Data> {
  const { lastAnswers } = useCore();
  const reading: Read<Data> = async (signal, shown) => {
    const keep = lastAnswers.keeper(name);
    const answer = await read(signal, shown);
    keep(answer);
    return answer;
  };
  return useRead(reading, wanted, lastAnswers.get(name) as Data | undefined);
}
