import { useEffect, useEffectEvent, useRef } from 'react';
import { isInReach } from '../../features/control-plane/connection/model/is-in-reach';
import { personKey, deviceKey, type ConversationWith } from '../../features/friends/model/conversation-key';
import { readTalk, type Talk } from '../../features/friends/read-conversation';
import type { Way } from '../../features/friends/send-text';
import { clock } from '../../platform/clock';
import { useKeptRead } from '../page-work/use-kept-read';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';

/** What has been said, read anew whenever the page comes to the front and when the computer comes or goes. */
export function useTalk(to: ConversationWith) {
  const { displayReadRepository } = useCore();
  const me = useOrvoStore((state) => state.accountUser?.id ?? '');
  const isConnected = useOrvoStore(isInReach);
  const askBridge = useOrvoStore((state) => state.askBridge);
  const bridgeCommand = useOrvoStore((state) => state.bridgeCommand);
  const askAccount = useOrvoStore((state) => state.askAccount);
  const reachComputer = useOrvoStore((state) => state.reachComputer);
  const isSeen = useFocusedForeground();

  const isPerson = to.kind === 'person';
  const person = isPerson ? to.person : to.owner;
  const isOwn = !isPerson && person === me;
  const key = isPerson ? personKey(person) : deviceKey(to.owner, to.device);
  const doors = { askBridge, bridgeCommand, readCards: (peer: string) => askAccount((calls) => calls.getCardsWith(peer)) };
  const talk = useKeptRead<Talk>(
    `talk ${key}`,
    () => readTalk(doors, { key, peer: isOwn ? null : person, isPerson, isConnected }, clock.wall()),
    isSeen,
  );

  const wasConnected = useRef(isConnected);
  const readAgain = useEffectEvent(() => {
    if (isSeen) void talk.again();
  });
  useEffect(() => {
    if (wasConnected.current !== isConnected) readAgain();
    wasConnected.current = isConnected;
  }, [isConnected]);

  const { data } = talk;
  const markRead = useEffectEvent(async (seen: Talk) => {
    if (seen.kind === 'letters') {
      if (seen.through > 0) await bridgeCommand('messages.read', { conversation: key, throughSeq: seen.through });
      return;
    }
    await askAccount((calls) => calls.markCardsReadWith(person));
    displayReadRepository.invalidate('cloud', 'friend-conversations', 'friend');
  });
  /** At first what an earlier visit has read: others may have written since, and nobody has seen that yet. */
  const marked = useRef(data);
  // What has come while the user was elsewhere is not read before they are back.
  useEffect(() => {
    if (!isSeen || data === null || marked.current === data) return;
    marked.current = data;
    markRead(data).catch(() => undefined);
  }, [isSeen, data]);

  const hasLetters = isConnected && !(data?.kind === 'cards' && data.lacksService);
  const way: Way = isOwn || hasLetters ? 'letters' : 'cards';
  return {
    ...talk,
    way,
    isConnected: hasLetters,
    isOwn,
    isSeen,
    person,
    /** Also has the connection tried anew; when it is back, the letters are. */
    refresh() {
      void reachComputer();
      void talk.again();
    },
  };
}
