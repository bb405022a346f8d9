// Sends what the user has written to a friend or to a computer's assistant, once, however often it is pressed.
import { codedError } from '../../../lib/coded-error';
import type { JsonRecord } from '../../../lib/json';
import { createSingleFlight } from '../../../lib/single-flight';
import { type Find, isRefusal, writeOrFind } from '../../../lib/write-or-find';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import type { AskBridge } from './letters';
import type { AccountCard } from './model/account-card';
import { personKey, type ConversationWith } from './model/conversation-key';
import { ownLettersSaying } from './own-letters';

/** What the page says of itself at the press: a word meant for a sealed letter never becomes a card. */
export type Way = 'letters' | 'cards';

interface SenderOptions {
  readonly to: ConversationWith;
  readonly askBridge: AskBridge;
  readonly bridgeCommand: (operation: FriendOperation, params: JsonRecord) => Promise<unknown>;
  readonly sendCard: (person: string, text: string, find: Find<unknown>) => Promise<unknown>;
  readonly readCards: (person: string) => Promise<readonly AccountCard[]>;
  readonly makeKey: () => string;
}

interface Try {
  readonly text: string;
  readonly way: Way;
  readonly key: string;
  /** What there was before it; null when nobody knows. */
  readonly before: readonly Said[] | null;
}

interface Said {
  readonly id: string;
}

/** Remembers the last try until it is known how that ended. */
export function createTextSender({ to, askBridge, bridgeCommand, sendCard, readCards, makeKey }: SenderOptions) {
  const person = to.kind === 'person' ? to.person : to.owner;
  /** Whoever leaves the page and comes back may press again while it is on its way. */
  const flights = createSingleFlight<string>();
  let open: Try | null = null;

  const readOwn = async (way: Way, words: string): Promise<readonly Said[]> => {
    if (way === 'cards')
      return (await readCards(person)).filter(({ isOwn, type, content }) => isOwn && type === 'text' && content === words);
    return ownLettersSaying(bridgeCommand, to.kind === 'person' ? personKey(person) : to.key, words);
  };
  const hasArrived = async ({ text, way, before }: Try) => {
    if (before === null) throw codedError('nothing_to_compare');
    const known = new Set(before.map(({ id }) => id));
    return (await readOwn(way, text)).some(({ id }) => !known.has(id));
  };
  const sendLetter = (text: string, key: string) => {
    if (to.kind === 'person') return bridgeCommand('send', { to: person, text, idempotencyKey: key });
    return askBridge('reception/send', instruction(`${to.owner}/${to.device}`, text, key));
  };

  const sendOnce = async (text: string, way: Way, shown: readonly Said[] | null): Promise<unknown> => {
    const isAgain = open?.text === text && open.way === way;
    const begin = async () => ({ text, way, key: makeKey(), before: shown ?? (way === 'cards' ? await readCards(person) : null) });
    const attempt = isAgain && open !== null ? open : await begin();
    open = attempt;
    // A card has no key by which the service could tell that it comes again.
    const isThere = isAgain && way === 'cards' && (await hasArrived(attempt));
    try {
      const find = async () => ((await hasArrived(attempt)) ? null : undefined);
      const send = () =>
        way === 'cards' ? sendCard(person, text, find) : writeOrFind<unknown>({ write: () => sendLetter(text, attempt.key), find });
      const reply = isThere ? null : await send();
      if (open === attempt) open = null;
      return reply;
    } catch (error) {
      if (isRefusal(error) && open === attempt) open = null;
      throw error;
    }
  };

  /**
   * `shown`: what the page has read, so that a new one can be told from those. Without them cards are read first.
   * Answers the reply; null when the text had arrived without one.
   */
  return (text: string, way: Way, shown: readonly Said[] | null) => flights.join(`${way} ${text}`, () => sendOnce(text, way, shown));
}

/** Each one begins a conversation of its own with the assistant. */
const instruction = (to: string, text: string, key: string) => ({
  to,
  text,
  idempotencyKey: key,
  operation: 'agent.message',
  sourceSessionId: null,
  sourceRef: key,
  workspaceId: null,
  target: { conversationKind: 'agent', mode: 'new', workspaceId: null, sessionId: null, onMissing: 'error' },
  replyOnMissing: 'new',
  sourceKind: 'chat',
});
