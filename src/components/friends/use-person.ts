import { readPerson } from '../../features/friends/model/person';
import { useKeptRead } from '../page-work/use-kept-read';
import { useOrvoStore } from '../shell/app-core';

/** Under which the last answer is kept. */
export const personAnswer = (id: string): string => `person ${id}`;

/** Who somebody is, a friend or not, as the account service knows them. */
export function usePerson(id: string, wanted: boolean) {
  const ask = useOrvoStore((state) => state.friendCommand);
  return useKeptRead(personAnswer(id), async () => readPerson(await ask('show', { peer: id })), wanted);
}
