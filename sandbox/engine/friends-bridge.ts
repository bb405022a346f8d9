// What the computer keeps of its owner's friends: conversations with them and their assistants, and who may use which computer.
import { fieldsOf, textOr, type JsonRecord } from '../../lib/json';
import type { Person } from '../account/people';
import type { ComputerFacts } from '../cloud/computers';
import { json } from '../wire/reply';
import type { Handler } from '../wire/routes';
import { friendsOf } from './friends-of';

interface Message {
  readonly seq: number;
  readonly conversation: string;
  readonly direction: 'in' | 'out' | 'event';
  readonly text: string | null;
  /** Before this time the message is still on its way. */
  readonly createdAt: number;
  readonly eventKind?: string;
  readonly senderRole?: 'agent';
}

interface FriendsOptions {
  readonly facts: ComputerFacts;
  readonly owner: () => Person | undefined;
  readonly now: () => number;
  readonly makeId: (prefix: string) => string;
}

const DAY = 86_400_000;
const READING_MS = 4000;
const shareDays: Readonly<Record<string, number>> = { permanent: 36_500, 'half-year': 183, month: 30 };

class FriendError extends Error {}

export function friendsBridge({ facts, owner, now, makeId }: FriendsOptions): Readonly<Record<string, Handler>> {
  const friends = friendsOf(facts.ownerId);
  const messages: Message[] = [];
  const read = new Map<string, number>();
  const sent = new Map<string, number>();
  const offers = new Map<string, { readonly peer: string; readonly days: number }>();
  const shares: JsonRecord[] = [];

  const add = (message: Omit<Message, 'seq'>): number => messages.push({ ...message, seq: messages.length + 1 });
  for (const { userId, device, talk } of friends) {
    const conversation = `person:${userId}`;
    for (const { hoursAgo, ...message } of talk) add({ conversation, createdAt: now() - hoursAgo * 3_600_000, ...message });
    read.set(conversation, messages.length - 1);
    if (device === undefined) continue;
    const event = { direction: 'event', eventKind: 'friend.device.available', text: null } as const;
    add({ conversation: `device:${userId}:${userId}:${device.deviceId}`, createdAt: now() - DAY, ...event });
  }

  /** Newest first. */
  const arrived = (conversation?: string) =>
    messages
      .filter((message) => message.createdAt <= now() && (conversation === undefined || message.conversation === conversation))
      .sort((a, b) => b.createdAt - a.createdAt || b.seq - a.seq);
  const unread = (conversation: string) =>
    arrived(conversation).filter(({ seq, direction }) => direction !== 'out' && seq > (read.get(conversation) ?? 0)).length;
  const shown = ({ conversation: _conversation, ...message }: Message) =>
    message.direction === 'out' ? { ...message, state: 'delivered', peerRead: now() - message.createdAt > READING_MS } : message;

  /** The same key sends once. */
  const send = (conversation: string, text: string, key: string, answer?: string) => {
    const seq = sent.get(key) ?? add({ conversation, direction: 'out', text, createdAt: now() });
    if (!sent.has(key) && answer !== undefined)
      add({ conversation, direction: 'in', senderRole: 'agent', text: answer, createdAt: now() + READING_MS });
    sent.set(key, seq);
    return { seq, state: 'delivered' };
  };

  type Command = (text: (name: string) => string, params: JsonRecord) => unknown;
  const commands: Readonly<Record<string, Command>> = {
    list: () => ({ items: friends.map(({ talk: _talk, device: _device, ...friend }) => friend) }),
    'devices.list': (text) => {
      const device = friends.find(({ userId }) => userId === text('peer'))?.device;
      const reception = { capability: 'agent.session' };
      return { items: device === undefined ? [] : [{ ...device, validUntil: now() + 90 * DAY, reception }] };
    },
    'conversations.list': () => ({
      items: [...new Set(arrived().map(({ conversation }) => conversation))].map((conversation) => {
        const [newest] = arrived(conversation);
        return { peer: conversation.split(':')[1], conversation, ...newest, unread: unread(conversation) };
      }),
    }),
    'messages.list': (text, { limit, before }) => {
      const items = arrived(text('conversation')).filter(({ seq }) => seq < Number(before ?? Infinity));
      return { items: items.slice(0, Number(limit ?? 40)).map(shown), through: Math.max(0, ...items.map(({ seq }) => seq)) };
    },
    'messages.read': (text, { throughSeq }) => {
      read.set(text('conversation'), Number(throughSeq));
      return {};
    },
    send: (text) => send(`person:${text('to')}`, text('text'), text('idempotencyKey')),
  };

  /** Answers in an envelope that says whether it went well. */
  const enveloped =
    (work: (text: (name: string) => string, input: JsonRecord) => unknown): Handler =>
    ({ text, input }) => {
      try {
        return json({ ok: true, data: work(text, input) ?? null });
      } catch (error) {
        if (error instanceof FriendError) return json({ ok: false, error: { code: error.message } });
        throw error;
      }
    };

  return {
    'GET /agent/frends/chat/me': enveloped(() => ({
      devices: [{ deviceId: facts.id, name: facts.name, local: true, revoked: false, canShare: true, shares }],
    })),
    'POST /agent/frends/chat/prepare': enveloped(() => ({ ready: true })),
    'POST /agent/frends/command': enveloped((text, input) => {
      const command = Object.hasOwn(commands, text('operation')) ? commands[text('operation')] : undefined;
      if (command === undefined) throw new FriendError('invalid_request');
      const params = fieldsOf(input['params']);
      return command((name) => textOr(params[name], ''), params);
    }),
    'POST /agent/frends/reception/send': enveloped((text) => {
      const [user = '', device = ''] = text('to').split('/');
      const answer = friends.find(({ userId }) => userId === user)?.device === undefined ? undefined : '收到，我看一下，做完在这里告诉你。';
      return send(`device:${user}:${user}:${device}`, text('text'), text('idempotencyKey'), answer);
    }),
    'POST /agent/frends/chat/share/client/begin': enveloped((text) => {
      const friend = friends.find(({ userId }) => userId === text('peer'));
      if (friend === undefined) throw new FriendError('friend_not_found');
      const id = makeId('share');
      offers.set(id, { peer: friend.userId, days: shareDays[text('duration')] ?? 30 });
      const phoneMasked = owner()?.phone.replace(/^(\d{3})\d{4}/, '$1****');
      return { id, ceremonyId: makeId('ceremony'), peerName: friend.nickname, phoneMasked, expiresAt: now() + 600_000 };
    }),
    'POST /agent/frends/chat/share/client/finish': enveloped((text) => {
      const offer = offers.get(text('id'));
      if (offer === undefined) throw new FriendError('share_expired');
      const person = owner();
      if (text('phone') !== person?.phone || text('password') !== person.password) throw new FriendError('auth_failed');
      offers.delete(text('id'));
      shares.push({ id: text('id'), revoked: false, localConfirmed: true, validUntil: now() + offer.days * DAY });
      add({ conversation: `person:${offer.peer}`, direction: 'event', eventKind: 'friend.device.shared', text: null, createdAt: now() });
      return {};
    }),
    'POST /agent/frends/chat/share/client/cancel': enveloped((text) => {
      offers.delete(text('id'));
    }),
    'POST /agent/frends/chat/share/revoke': enveloped((text) => {
      const at = shares.findIndex(({ id }) => id === text('id'));
      if (at >= 0) shares.splice(at, 1, { ...shares[at], revoked: true });
    }),
  };
}
