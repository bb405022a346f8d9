import { useMemo } from 'react';
import { isInReach } from '../../features/control-plane/connection/model/is-in-reach';
import type { DisplayReadRequest } from '../../features/control-plane/storage/display/display-read-repository';
import { isCardConversations, type CardConversation } from '../../features/control-plane/storage/model/display-payloads';
import { cardSummaryText } from '../../features/friends/model/account-card';
import { personKey } from '../../features/friends/model/conversation-key';
import { personName } from '../../features/friends/model/person-name';
import { readLetterConversations, type LetterConversation } from '../../features/friends/read-conversations';
import { useDisplayRead } from '../page-work/use-display-read';
import { useKeptRead } from '../page-work/use-kept-read';
import { useOrvoStore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import type { ConversationRequest } from './open-conversation';
import { conversationTexts as texts } from './texts';
import { mobileFriendText as f } from './words';

export interface ConversationLine {
  readonly key: string;
  readonly title: string;
  readonly preview: string;
  /** Milliseconds. */
  readonly at: unknown;
  /** How many, as it is shown; empty for none. */
  readonly unread: string;
  readonly isComputer: boolean;
  readonly request: ConversationRequest;
}

/** Letters of the user's computer while it is there, else the cards that the account service has carried. */
export function useConversations() {
  const isSeen = useFocusedForeground();
  const isConnected = useOrvoStore(isInReach);
  const me = useOrvoStore((state) => state.accountUser?.id);
  const bridgeCommand = useOrvoStore((state) => state.bridgeCommand);
  const askAccount = useOrvoStore((state) => state.askAccount);
  const letters = useKeptRead('conversations', () => readLetterConversations(bridgeCommand), isSeen && isConnected);
  /** The first answer decides; a list that was there stays while it cannot be read anew. */
  const hasLetters = isConnected && (letters.data !== null || letters.error === null);
  const request = useMemo<DisplayReadRequest<readonly CardConversation[]>>(
    () => ({
      scope: 'cloud',
      domain: 'friend-conversations',
      key: 'friend',
      validate: isCardConversations,
      fetch: () => askAccount((calls) => calls.getCardConversations('friend')),
    }),
    [askAccount],
  );
  const cards = useDisplayRead(request, isSeen && !hasLetters);
  const { data, error, loading } = hasLetters ? letters : cards;
  return {
    lines: hasLetters ? (letters.data ?? []).map((one) => letterLine(one, me)) : (cards.data ?? []).map(cardLine),
    isWaiting: data === null && error === null && (loading || isSeen),
    hasFailed: error !== null,
    again() {
      if (hasLetters) void letters.again();
    },
  };
}

const countText = (count: number) => (count > 0 ? String(count) : '');

function letterLine(conversation: LetterConversation, me: string | undefined): ConversationLine {
  const { key, person, device, nickname, remark, orvoId, avatar, preview, at, unread } = conversation;
  const name = person === me ? texts.me : personName(remark, nickname, orvoId, person);
  return {
    key,
    title: device === null ? name : `${name} · ${device.slice(0, 12)}`,
    preview,
    at,
    unread: unread > 99 ? '99+' : countText(unread),
    isComputer: device !== null,
    request: { peerId: person, nickname: name, avatar, remark, conversation: key, ...(device !== null && { deviceName: device }) },
  };
}

function cardLine({ peer_id, nickname, avatar, remark, updated_at, unread_count, last_card }: CardConversation): ConversationLine {
  return {
    key: personKey(peer_id),
    title: personName(remark, nickname, peer_id),
    preview: last_card === null ? f('empty') : cardSummaryText(last_card.type, last_card.text),
    at: updated_at * 1000,
    unread: countText(unread_count),
    isComputer: false,
    request: { peerId: peer_id, nickname, avatar, remark },
  };
}
