import { readLetters, type Letters } from '../../features/friends/read-conversation';
import { clock } from '../../platform/clock';
import { useOrvoStore } from '../shell/app-core';
import { useSeenRead } from './use-seen-read';

/** What a conversation's letters say, as the user's own computer knows them. */
export function useLetters(conversation: string, isWanted: boolean, isSeen: boolean) {
  const askBridge = useOrvoStore((state) => state.askBridge);
  const bridgeCommand = useOrvoStore((state) => state.bridgeCommand);
  const read = () => readLetters({ askBridge, bridgeCommand }, conversation, clock.wall());
  return useSeenRead<Letters>(`letters ${conversation}`, { read, wanted: isSeen && isWanted, isSeen }, async ({ through }) => {
    if (through > 0) await bridgeCommand('messages.read', { conversation, throughSeq: through });
  });
}
