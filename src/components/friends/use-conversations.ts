import { useMemo } from 'react';
import type { DisplayReadRequest } from '../../features/control-plane/storage/display/display-read-repository';
import { isCardConversations, type CardConversation } from '../../features/control-plane/storage/model/display-payloads';
import { cardSummaryText } from '../../features/friends/model/account-card';
import { personKey } from '../../features/friends/model/conversation-key';
import { oneList, type TalkLine } from '../../features/friends/model/one-timeline';
import { personName } from '../../features/friends/model/person-name';
import { readCardConversations } from '../../features/friends/read-card-conversations';
import { isLetterConversations, readLetterConversations, type LetterConversation } from '../../features/friends/read-letter-conversations';
import { useDisplayRead } from '../page-work/use-display-read';
import { useWhenChanged } from '../page-work/use-when-changed';
import { useOrvoStore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { conversationTexts as texts } from './texts';
import { useFirstLetters, useLetterbox } from './use-letterbox';
import { useOpenConversation, type ConversationRequest } from './use-open-conversation';
import { mobileFriendText as f } from './words';

export interface ConversationLine extends TalkLine {
  readonly title: string;
  readonly preview: string;
  readonly isComputer: boolean;
  readonly request: ConversationRequest;
}

/** Both are read anew at each visit. */
const list = { scope: 'cloud', domain: 'friend-conversations', ttlMs: 0 } as const;

/**
 * With whom the user has written, by letter or by card. While their computer is away, its list stays as it was read last, and new cards
 * join it.
 */
export function useConversations() {
  const isSeen = useFocusedForeground();
  const { isConnected, isExpected, isAway } = useLetterbox();
  const me = useOrvoStore((state) => state.accountUser?.id);
  const bridgeCommand = useOrvoStore((state) => state.bridgeCommand);
  const askAccount = useOrvoStore((state) => state.askAccount);
  // The app may begin anew while the computer sleeps: then the phone's own copy is all there is.
  const letterRequest = useMemo<DisplayReadRequest<readonly LetterConversation[]>>(
    () => ({ ...list, key: 'letters', validate: isLetterConversations, fetch: () => readLetterConversations(bridgeCommand) }),
    [bridgeCommand],
  );
  const cardRequest = useMemo<DisplayReadRequest<readonly CardConversation[]>>(
    () => ({
      ...list,
      key: 'friend',
      validate: isCardConversations,
      fetch: () => readCardConversations(askAccount),
    }),
    [askAccount],
  );
  const letters = useDisplayRead(letterRequest, isSeen && isConnected);
  const cards = useDisplayRead(cardRequest, isSeen);
  useWhenChanged(isExpected, () => {
    if (isSeen) void cards.again();
  });
  const openConversation = useOpenConversation();
  const isBeginning = useFirstLetters(isExpected, letters);
  const lines = isBeginning
    ? []
    : oneList(
        (letters.data ?? []).map((one) => letterLine(one, cards.data ?? [], me)),
        (cards.data ?? []).map(cardLine),
      );
  return {
    lines,
    isWaiting: isBeginning || (lines.length === 0 && cards.data === null && cards.error === null),
    hasFailed: cards.error !== null || isAway || (letters.data !== null && letters.error !== null),
    again() {
      if (isConnected) void letters.again();
    },
    open({ key, request: to }: ConversationLine) {
      // There its letters are read. Should the computer go away meanwhile, nobody could tell this list.
      if (isConnected) letters.change(({ data }) => data && data.map((one) => (one.key === key ? { ...one, unread: 0 } : one)));
      openConversation(to);
    },
  };
}

function letterLine(conversation: LetterConversation, cards: readonly CardConversation[], me: string | undefined): ConversationLine {
  const { key, person, device, remark, orvoId, preview, at, unread } = conversation;
  // Letters name friends alone. Who was one has a name among the cards.
  const { nickname, avatar } = (conversation.nickname === '' && cards.find(({ peer_id }) => peer_id === person)) || conversation;
  const name = person === me ? texts.me : personName(remark, nickname, orvoId, person);
  return {
    key,
    title: device === null ? name : `${name} · ${device.slice(0, 12)}`,
    preview,
    at,
    unread,
    isComputer: device !== null,
    request: { peerId: person, nickname, remark, orvoId, avatar, conversation: key, ...(device !== null && { deviceName: device }) },
  };
}

function cardLine({ peer_id, nickname, avatar, remark = '', updated_at, unread_count, last_card }: CardConversation): ConversationLine {
  return {
    key: personKey(peer_id),
    title: personName(remark, nickname, peer_id),
    preview: last_card === null ? f('empty') : cardSummaryText(last_card.type, last_card.text),
    at: updated_at * 1000,
    unread: unread_count,
    isComputer: false,
    request: { peerId: peer_id, nickname, avatar, remark },
  };
}
