// Carries letters between people's computers, and keeps them while one of those sleeps. Everybody has a box of their own.
import type { Ties } from './ties';

interface Letter {
  /** Null when the copy was too old to keep. */
  readonly text: string | null;
  readonly at: number;
  readonly senderRole?: 'agent';
  /** Until then it waits for the other side. */
  arrived?: number;
  seen?: number;
  /** What became of it, where that is more than arriving. */
  readonly state?: string;
  readonly deliveryStatus?: { readonly status: string };
  refused?: boolean;
}

interface Entry {
  readonly seq: number;
  readonly conversation: string;
  readonly direction: 'in' | 'out' | 'event';
  readonly eventKind?: string;
  readonly letter: Letter;
}

/** The assistant of a computer, as a friend's letter reaches it. */
export interface Assistant {
  readonly owner: number;
  readonly isAwake: () => boolean;
  /** Does what it is told, and answers when that is done. */
  work(text: string, from: number): Promise<string>;
}

interface PostOptions {
  readonly now: () => number;
  readonly ties: Ties;
  /** Whether a letter to somebody reaches one of their computers now. */
  readonly reaches: (person: number) => boolean;
  readonly assistant: (computer: string) => Assistant | undefined;
  /** Hears of each letter that has arrived. */
  readonly arrived: (to: number, from: number, text: string) => void;
}

export type Post = ReturnType<typeof createPost>;

export const withPerson = (id: number) => `person:${id}`;
export const withComputer = (owner: number, computer: string) => `device:${owner}:${owner}:${computer}`;

export function createPost({ now, ties, reaches, assistant, arrived }: PostOptions) {
  const boxes = new Map<number, Entry[]>();
  const read = new Map<string, number>();
  const sent = new Map<string, Entry>();
  let waiting: readonly (() => boolean)[] = [];

  const boxOf = (person: number) => {
    const box = boxes.get(person) ?? [];
    boxes.set(person, box);
    return box;
  };
  const put = (person: number, entry: Omit<Entry, 'seq'>): Entry => {
    const box = boxOf(person);
    const kept = { ...entry, seq: box.length + 1 };
    box.push(kept);
    return kept;
  };
  /** Hands over now, or as soon as the other side wakes. */
  const carry = (hand: () => boolean) => {
    if (!hand()) waiting = [...waiting, hand];
  };
  /** The same key sends once, whoever asks how often. */
  const once = (from: number, key: string, send: () => Entry): Entry => {
    const entry = (key === '' ? undefined : sent.get(`${from} ${key}`)) ?? send();
    if (key !== '') sent.set(`${from} ${key}`, entry);
    return entry;
  };

  const write = (from: number, to: number, text: string, key = ''): Entry =>
    once(from, key, () => {
      const letter: Letter = { text, at: now() };
      const entry = put(from, { conversation: withPerson(to), direction: 'out', letter });
      carry(() => {
        if (!reaches(to)) return false;
        letter.refused = !ties.areFriends(from, to);
        if (letter.refused) return true;
        letter.arrived = now();
        put(to, { conversation: withPerson(from), direction: 'in', letter });
        arrived(to, from, text);
        return true;
      });
      return entry;
    });

  const mayUse = (person: number, owner: number, computer: string) =>
    person === owner || ties.openTo(person).some((share) => share.owner === owner && share.computer === computer);

  /** To the assistant of a computer, which asks anew each time whether this person may. */
  const instruct = (from: number, computer: string, text: string, key = ''): Entry | undefined => {
    const there = assistant(computer);
    if (there === undefined || !mayUse(from, there.owner, computer)) return undefined;
    const conversation = withComputer(there.owner, computer);
    return once(from, key, () => {
      const letter: Letter = { text, at: now() };
      const entry = put(from, { conversation, direction: 'out', letter });
      carry(() => {
        if (!there.isAwake()) return false;
        letter.refused = !mayUse(from, there.owner, computer);
        if (letter.refused) return true;
        letter.arrived = letter.seen = now();
        void there.work(text, from).then((answer) => {
          put(from, { conversation, direction: 'in', letter: { text: answer, at: now(), arrived: now(), senderRole: 'agent' } });
        });
        return true;
      });
      return entry;
    });
  };

  const stateOf = ({ state, refused, arrived: at }: Letter) =>
    state ?? (refused === true ? 'rejected' : at === undefined ? 'queued' : 'delivered');
  const shown = ({ conversation: _conversation, letter, ...entry }: Entry) => {
    const { text, at, seen, senderRole, deliveryStatus } = letter;
    const delivery = entry.direction === 'out' ? { state: stateOf(letter), peerRead: seen !== undefined } : {};
    return {
      ...entry,
      text,
      createdAt: at,
      ...delivery,
      ...(senderRole === undefined ? {} : { senderRole }),
      ...(deliveryStatus === undefined ? {} : { deliveryStatus }),
    };
  };
  const unread = (person: number, conversation: string) =>
    boxOf(person).filter(
      (entry) =>
        entry.conversation === conversation && entry.direction !== 'out' && entry.seq > (read.get(`${person} ${conversation}`) ?? 0),
    ).length;

  return {
    write,
    instruct,
    /** Something happened between two people, or with a computer. */
    note(person: number, conversation: string, eventKind: string) {
      put(person, { conversation, direction: 'event', eventKind, letter: { text: null, at: now() } });
    },
    /** What was said before the world began. */
    recall(person: number, conversation: string, direction: 'in' | 'out', letter: Letter) {
      put(person, { conversation, direction, letter });
    },
    /** A computer has woken up: it takes what waits for it. */
    deliver() {
      const before = waiting;
      waiting = [];
      for (const hand of before) carry(hand);
    },
    /** Newest first. */
    conversations: (person: number) => {
      const newest = new Map(boxOf(person).map((entry) => [entry.conversation, entry]));
      return [...newest.values()]
        .sort((a, b) => b.letter.at - a.letter.at)
        .map((entry) => ({
          peer: entry.conversation.split(':')[1],
          conversation: entry.conversation,
          ...shown(entry),
          unread: unread(person, entry.conversation),
        }));
    },
    messages(person: number, conversation: string, { before = Infinity, limit = 40 }) {
      const entries = boxOf(person).filter((entry) => entry.conversation === conversation);
      const items = entries.filter(({ seq }) => seq < before).slice(-limit);
      return { items: items.reverse().map(shown), through: entries.at(-1)?.seq ?? 0 };
    },
    read(person: number, conversation: string, through: number) {
      const key = `${person} ${conversation}`;
      // What is still to come is not read yet.
      read.set(key, Math.max(Math.min(through, boxOf(person).length), read.get(key) ?? 0));
      for (const { conversation: own, seq, direction, letter } of boxOf(person))
        if (own === conversation && seq <= through && direction === 'in') letter.seen ??= now();
    },
  };
}
