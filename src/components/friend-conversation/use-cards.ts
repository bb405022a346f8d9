import type { AccountCard } from '../../features/friends/model/account-card';
import { readCards } from '../../features/friends/read-conversation';
import { useCore, useOrvoStore } from '../shell/app-core';
import { useSeenRead } from './use-seen-read';

/** What the account service has carried between the user and somebody else. */
export function useCards(person: string, isWanted: boolean, isSeen: boolean) {
  const { displayReadRepository } = useCore();
  const askAccount = useOrvoStore((state) => state.askAccount);
  const writeAccount = useOrvoStore((state) => state.writeAccount);
  const read = async () => readCards(await askAccount((calls) => calls.getCardsWith(person)));
  return useSeenRead<readonly AccountCard[]>(`cards ${person}`, { read, wanted: isSeen && isWanted, isSeen }, async (seen) => {
    if (seen.every((card) => card.isOwn)) return;
    await writeAccount((calls) => calls.markCardsReadWith(person), undefined);
    displayReadRepository.invalidate('cloud', 'friend-conversations', 'friend');
  });
}
