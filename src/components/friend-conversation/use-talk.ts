import type { AccountCard } from '../../features/friends/model/account-card';
import { personKey, type ConversationWith } from '../../features/friends/model/conversation-key';
import { oneTimeline } from '../../features/friends/model/one-timeline';
import {
  lacksFriendsService,
  readCards,
  readLetters,
  withSentCard,
  withSentLetter,
  type Letters,
} from '../../features/friends/read-conversation';
import type { Way } from '../../features/friends/send-text';
import { clock } from '../../platform/clock';
import { useFirstLetters, useLetterbox } from '../friends/use-letterbox';
import { usePress } from '../page-work/use-press';
import { useWhenChanged } from '../page-work/use-when-changed';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { useAwaitAnswer } from './use-await-answer';
import { useSeenRead } from './use-seen-read';
import { useTextSender } from './use-text-sender';

/**
 * What has been said, read anew whenever the page comes to the front and when the computer comes or goes. Between two people letters and
 * cards stand together; with an assistant there are letters, or the cards with its owner while the computer is away.
 */
export function useTalk(to: ConversationWith) {
  const { displayReadRepository } = useCore();
  const me = useOrvoStore((state) => state.accountUser?.id ?? '');
  const askBridge = useOrvoStore((state) => state.askBridge);
  const bridgeCommand = useOrvoStore((state) => state.bridgeCommand);
  const askAccount = useOrvoStore((state) => state.askAccount);
  const writeAccount = useOrvoStore((state) => state.writeAccount);
  const reachComputer = useOrvoStore((state) => state.reachComputer);
  const isSeen = useFocusedForeground();
  const { isConnected, isAway } = useLetterbox();

  const isPerson = to.kind === 'person';
  const person = isPerson ? to.person : to.owner;
  const isOwn = !isPerson && person === me;
  const key = isPerson ? personKey(person) : to.key;
  // Of one's own computer there is nothing else to read: while it is away, that is what the page says.
  const asksLetters = isConnected || isOwn;
  const letters = useSeenRead<Letters>(
    `letters ${key}`,
    { read: () => readLetters({ askBridge, bridgeCommand }, key, clock.wall()), wanted: isSeen && asksLetters, isSeen },
    async ({ through }) => {
      if (through > 0) await bridgeCommand('messages.read', { conversation: key, throughSeq: through });
    },
  );
  const lacksService = isConnected && lacksFriendsService(letters.error);
  const hasLetters = isConnected && !lacksService;
  /** How what is written now travels. Nobody carries cards between the user and their own computer. */
  const way: Way = isOwn || hasLetters ? 'letters' : 'cards';
  const hasCards = isPerson || way === 'cards';
  const cards = useSeenRead<readonly AccountCard[]>(
    `cards ${person}`,
    { read: async () => readCards(await askAccount((calls) => calls.getCardsWith(person))), wanted: isSeen && hasCards, isSeen },
    async (seen) => {
      if (seen.every((card) => card.isOwn)) return;
      await writeAccount((calls) => calls.markCardsReadWith(person), undefined);
      displayReadRepository.invalidate('cloud', 'friend-conversations', 'friend');
    },
  );
  const again = async () => {
    await Promise.all([asksLetters && letters.again(), hasCards && cards.again()]);
  };

  useWhenChanged(isConnected, () => {
    // A friend's letters are read as soon as they can be.
    if (isSeen && (isOwn || hasCards)) void (isOwn ? letters : cards).again();
  });

  const shownLetters = isPerson || way === 'letters' ? letters.data : null;
  const shownCards = hasCards ? cards.data : null;
  const isBeginning = useFirstLetters(way === 'letters', letters);
  const isRead = !isBeginning && (shownLetters !== null || shownCards !== null);
  const rows = isRead ? oneTimeline(shownLetters?.rows ?? [], shownCards ?? []) : null;
  // Where a friend's letters have never been read, the cards do.
  const lettersError = way === 'letters' && (!isPerson || letters.data !== null) ? letters.error : null;

  const { isAwaiting, awaitAnswer } = useAwaitAnswer(again, isSeen, rows?.at(-1)?.id);
  const sendText = useTextSender(to);
  const { busy, press } = usePress<'refresh'>();
  const loading = letters.loading || cards.loading;
  return {
    /** Oldest first; null until something is known. */
    rows,
    error: lettersError ?? (hasCards ? cards.error : null),
    loading,
    /** Worth a sign: not each of the looks for an answer is. */
    isRefreshing: busy !== null || (loading && !isAwaiting),
    again,
    way,
    /** The user's own computers, which a friend may be offered. */
    computers: letters.data?.computers ?? [],
    hasLetters,
    lacksService,
    /** There are letters that cannot be read now. */
    isAway: isAway && isPerson,
    isOwn,
    isSeen,
    person,
    async send(text: string) {
      const reply = await sendText(text, way, way === 'cards' ? cards.data : (letters.data?.rows ?? null));
      if (way === 'cards') cards.keep(({ data }) => data && withSentCard(data, reply));
      else letters.keep(({ data }) => data && withSentLetter(data, text, reply, clock.wall()));
      awaitAnswer();
      void again();
    },
    /** Also has the connection tried anew; when it is back, the letters are. */
    refresh() {
      void reachComputer();
      void press('refresh', again);
    },
  };
}
