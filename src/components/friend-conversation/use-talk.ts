import { personKey, type ConversationWith } from '../../features/friends/model/conversation-key';
import { oneTimeline } from '../../features/friends/model/one-timeline';
import { lacksFriendsService, withSentCard, withSentLetter } from '../../features/friends/read-conversation';
import { isCardSaying, isLetterSaying, type Way } from '../../features/friends/send-text';
import type { Attempt } from '../../features/friends/write-once';
import { clock } from '../../platform/clock';
import { useFirstLetters, useLetterbox } from '../friends/use-letterbox';
import { usePress } from '../page-work/use-press';
import { useWhenChanged } from '../page-work/use-when-changed';
import { useOrvoStore } from '../shell/app-core';
import { useFocusedForeground } from '../shell/use-focused-foreground';
import { useAwaitAnswer } from './use-await-answer';
import { useCards } from './use-cards';
import { useLetters } from './use-letters';
import { useTextSender } from './use-text-sender';
import { useWriting } from './use-writing';

/**
 * What has been said, read anew whenever the page comes to the front and when the computer comes or goes, and what is being written.
 *
 *   with                     letters                    cards
 *   a person                 while connected            always
 *   one's own computer       always                     never
 *   a friend's computer      while connected            with its owner, while there are no letters
 */
export function useTalk(to: ConversationWith) {
  const me = useOrvoStore((state) => state.accountUser?.id ?? '');
  const reachComputer = useOrvoStore((state) => state.reachComputer);
  const isSeen = useFocusedForeground();
  const { isConnected, isExpected, isAway } = useLetterbox();

  const isPerson = to.kind === 'person';
  const person = isPerson ? to.person : to.owner;
  const isOwn = !isPerson && person === me;
  const key = isPerson ? personKey(person) : to.key;
  // With the user's own computer there are only letters: while it is away, the page has to say so.
  const asksLetters = isConnected || isOwn;
  const letters = useLetters(key, asksLetters, isSeen);
  const lacksService = isConnected && lacksFriendsService(letters.error);
  const hasLetters = isConnected && !lacksService;
  /** How what is written now travels. */
  const way: Way = isOwn || hasLetters ? 'letters' : 'cards';
  // By any other road letters pass through the cloud, which could read them.
  const isSealed = useOrvoStore((state) => state.transportMode === 'webrtc') && isPerson && hasLetters;
  const hasCards = isPerson || way === 'cards';
  const cards = useCards(person, hasCards, isSeen);
  const again = async () => {
    await Promise.all([asksLetters && letters.again(), hasCards && cards.again()]);
  };
  useWhenChanged(isConnected, () => {
    // A friend's letters are read as soon as they can be.
    if (isSeen && (isOwn || hasCards)) void (isOwn ? letters : cards).again();
  });

  const shownLetters = isPerson || way === 'letters' ? letters.data : null;
  const shownCards = hasCards ? cards.data : null;
  const isBeginning = useFirstLetters(isOwn || (isExpected && !lacksService), letters);
  const isRead = !isBeginning && (shownLetters !== null || shownCards !== null);
  const rows = isRead ? oneTimeline(shownLetters?.rows ?? [], shownCards ?? []) : null;
  // Where a friend's letters have never been read, the cards do.
  const lettersError = way === 'letters' && (!isPerson || letters.data !== null) ? letters.error : null;

  /** Names what the user has said with just these words; undefined while nobody has read that. */
  const ownSaying = (text: string, by: string): readonly string[] | undefined => {
    const own = by === 'cards' ? cards.data?.filter(isCardSaying(text)) : letters.data?.rows.filter(isLetterSaying(text));
    return own?.map(({ id }) => id);
  };
  const hasArrived = ({ text, way: by, before }: Attempt) => ownSaying(text, by)?.some((id) => !before.includes(id)) === true;
  const writing = useWriting(key, rows, hasArrived);
  const sendText = useTextSender(to, writing.lastTry);
  const { isAwaiting, awaitAnswer } = useAwaitAnswer(again, isSeen, rows?.at(-1)?.id);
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
    /** From end to end. What is sent while the page says so goes no other way. */
    isSealed,
    /** There are letters that cannot be read now. */
    isAway: isAway && isPerson,
    isOwn,
    isSeen,
    person,
    writing,
    async send(text: string) {
      const reply = await sendText(text, way, ownSaying(text, way)?.length === 0, isSealed);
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
