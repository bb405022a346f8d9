// One session on a computer, with nothing between it and whoever listens: every event arrives at once.
import type { Clock } from '../../../lib/clock';
import { pictureOf } from '../../../sandbox/engine/pictures';
import { queueFacts, type Session } from '../../../sandbox/engine/sessions/session';
import { createSessionBook } from '../../../sandbox/engine/sessions/session-book';
import { pageOf, stretchOf } from '../../../sandbox/engine/sessions/session-window';
import { createInteractions } from '../../../sandbox/engine/turns/interactions';
import { replyTo } from '../../../sandbox/engine/turns/replies';
import type { Step } from '../../../sandbox/engine/turns/step';
import { createTurns } from '../../../sandbox/engine/turns/turns';
import type { EngineEvent } from '../../../src/features/control-plane/sessions/model/projection/apply-envelope';

export interface LoneSessionOptions {
  readonly clock: Clock;
  /** An old engine tells of single messages instead of a view. */
  readonly isOld?: boolean;
  /** What the assistant does with a prompt, where it matters. */
  readonly replies?: Readonly<Record<string, readonly Step[]>>;
  /** Gets every event, and the session as it was before. */
  readonly hear: (event: EngineEvent, session: Session) => void;
}

export interface Reading {
  readonly page: object;
  readonly queue: object;
}

export function createLoneSession({ clock, isOld = false, replies = {}, hear }: LoneSessionOptions) {
  const id = 'ses';
  let runs = 1;
  let made = 0;
  let seq = 0;
  const boot = () => `run-${runs}`;
  const makeId = (prefix: string) => `${prefix}_${++made}`;
  const book = createSessionBook({
    now: clock.wall,
    log: () => ({
      append({ type, only, data }, sessionId) {
        const session = book.get(id);
        const isFollowed = only !== (isOld ? 'views' : 'messages');
        if (session !== undefined && isFollowed) hear({ type, sessionId, ts: clock.wall(), data: { ...data, boot: boot() } }, session);
        return ++seq;
      },
    }),
  });
  const interactions = createInteractions({ emit: book.emit, makeId });
  const picture = (name: string) => pictureOf(name).record;
  const scriptFor = (prompt: string) => replies[prompt] ?? replyTo(prompt);
  const turns = createTurns({ clock, book, interactions, makeId, picture, scriptFor, speed: () => 1 });
  book.add({
    id,
    title: '新会话',
    workspace: '/projects/lantern',
    createdAt: clock.wall(),
    model: { providerId: 'dedide', modelId: 'tidewater-3' },
    thinkingLevel: 'high',
  });

  const read = (): Session => {
    const session = book.get(id);
    if (session === undefined) throw new Error('the session is gone');
    return session;
  };
  return {
    id,
    read,
    /** Names the run of the program. */
    boot,
    turns,
    /** Answers whatever the session asks first. */
    answer(answer: unknown) {
      const [open] = [...interactions.permissions(), ...interactions.questions()];
      if (open !== undefined) interactions.answer(String(open['requestId']), answer);
    },
    /** What a phone reads of the session: its history and its queue, now or as they were. */
    reading(session = read(), run = boot()): Reading {
      const { view, ...page } = pageOf(session, run, stretchOf(session, 200));
      return { page: isOld ? page : { ...page, view }, queue: queueFacts(session) };
    },
    /** The program on the computer ends and starts again. */
    restart() {
      turns.halt();
      runs++;
      book.renumber();
    },
  };
}
