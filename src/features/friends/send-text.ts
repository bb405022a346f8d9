// Sends what the user has written to a friend or to a computer's assistant: as a letter, or as a card while their own computer is away.
import type { JsonRecord } from '../../../lib/json';
import { type Find, writeOrFind } from '../../../lib/write-or-find';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import type { AskBridge } from './letters';
import type { AccountCard } from './model/account-card';
import { personKey, type ConversationWith } from './model/conversation-key';
import type { LetterRow } from './model/conversation-rows';
import { ownLettersSaying } from './own-letters';
import { type Attempt, createWriteOnce, type Writer } from './write-once';

/** What the page says of itself at the press: a word meant for a letter never becomes a card. */
export type Way = 'letters' | 'cards';

interface SenderOptions extends Writer {
  readonly to: ConversationWith;
  readonly askBridge: AskBridge;
  readonly bridgeCommand: (operation: FriendOperation, params: JsonRecord, directOnly?: boolean) => Promise<unknown>;
  readonly sendCard: (person: string, text: string, find: Find<unknown>) => Promise<unknown>;
  readonly readCards: (person: string) => Promise<readonly AccountCard[]>;
}

export function createTextSender({ to, askBridge, bridgeCommand, sendCard, readCards, ...writer }: SenderOptions) {
  const person = to.kind === 'person' ? to.person : to.owner;
  const once = createWriteOnce<unknown>(writer);

  const idsOf = async (text: string, way: string): Promise<readonly string[]> => {
    if (way === 'letters') return ownLettersSaying(bridgeCommand, to.kind === 'person' ? personKey(person) : to.key, text);
    return (await readCards(person)).filter(isCardSaying(text)).map(({ id }) => id);
  };
  const find = async ({ text, way, before }: Attempt) => ((await idsOf(text, way)).some((id) => !before.includes(id)) ? null : undefined);
  const sendLetter = (text: string, key: string, directOnly: boolean) => {
    if (to.kind === 'person') return bridgeCommand('send', { to: person, text, idempotencyKey: key }, directOnly);
    return askBridge('reception/send', instruction(`${to.owner}/${to.device}`, text, key));
  };
  /**
   * `isNew`: the page has read the conversation, and nothing of the user's there says the same. `directOnly`: it says that the cloud cannot
   * read along. Null: it had arrived without an answer.
   */
  return (text: string, way: Way, isNew: boolean, directOnly = false): Promise<unknown> =>
    once(text, {
      way,
      known: async () => (isNew ? [] : idsOf(text, way)),
      find,
      write: ({ key }, look) =>
        way === 'cards'
          ? sendCard(person, text, look)
          : writeOrFind<unknown>({ write: () => sendLetter(text, key, directOnly), find: look }),
    });
}

/** Whether the user has said just this, as a letter or as a card. */
export const isLetterSaying =
  (text: string) =>
  (row: LetterRow): boolean =>
    row.kind === 'text' && row.delivery !== null && row.text === text;
export const isCardSaying =
  (text: string) =>
  ({ isOwn, type, content }: AccountCard): boolean =>
    isOwn && type === 'text' && content === text;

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
