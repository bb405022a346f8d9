// All sessions of one engine, and the numbered events that their changes cause.
import type { EngineEvent, EventLog } from '../event-log';
import { newSession, rowOf, type NewSession, type Session } from './session';
import { createSessionPen, type SessionPen } from './session-pen';

/**
 * Holds the sessions in a map of records that are replaced, not edited. Most changes build a new
 * record and pass it to write, which appends the events to the log and stores the record with the
 * last event's number as its head. Pens share that path: they look up the newest record by id and
 * hand back its successor. A session must be added before it can be revealed, named, updated or
 * written to by a pen, since these throw for an unknown id.
 */
export interface SessionBook {
  get(id: string): Session | undefined;
  /** Newest first, as they are now; the result never changes. Prepared ones are not among them. */
  all(): readonly Session[];
  add(facts: NewSession): Session;
  /** A prepared session gets its first message: everybody sees it from now on. */
  reveal(id: string): void;
  /** The engine found a title. */
  name(id: string, title: string): void;
  /** Changes what the list shows of a session. */
  update(id: string, change: Partial<Pick<Session, 'title' | 'model' | 'thinkingLevel' | 'workspace'>>): void;
  remove(id: string): void;
  pen(id: string): SessionPen;
  emit(event: EngineEvent, sessionId?: string): void;
  forgetReceipts(): void;
  /** A new run of the program: its numbers begin anew. */
  renumber(): void;
}

interface SessionBookOptions {
  readonly log: () => Pick<EventLog, 'append'>;
  readonly now: () => number;
}

const created = (session: Session): EngineEvent => ({ type: 'session.created', data: { ...rowOf(session) } });

export function createSessionBook({ log, now }: SessionBookOptions): SessionBook {
  const sessions = new Map<string, Session>();

  // With no events the head stays as it was; a prepared session is stored this way, without a word
  // in the log.
  const write = (session: Session, events: readonly EngineEvent[]) => {
    let { head } = session;
    for (const event of events) head = log().append(event, session.id);
    sessions.set(session.id, { ...session, head });
  };
  const known = (id: string): Session => {
    const session = sessions.get(id);
    if (session === undefined) throw new Error(`no session ${id}`);
    return session;
  };

  return {
    get: (id) => sessions.get(id),
    all: () => [...sessions.values()].filter(({ isPrepared }) => !isPrepared).sort((a, b) => b.updatedAt - a.updatedAt),
    add(facts) {
      const session = newSession(facts);
      write(session, session.isPrepared ? [] : [created(session)]);
      return session;
    },
    reveal(id) {
      const session = { ...known(id), isPrepared: false };
      // Only the step from prepared to visible writes, so revealing a session twice tells of its
      // creation once.
      if (known(id).isPrepared) write(session, [created(session)]);
    },
    name(id, title) {
      // updatedAt stays as it is, so a found title does not move the session up in the list.
      write({ ...known(id), title, version: known(id).version + 1 }, [{ type: 'session.title', data: { title } }]);
    },
    update(id, change) {
      const session = { ...known(id), ...change, version: known(id).version + 1 };
      write(session, [{ type: 'session.updated', data: { ...rowOf(session) } }]);
    },
    remove(id) {
      // delete returns false for an unknown id, so a second removal appends nothing.
      if (sessions.delete(id)) log().append({ type: 'session.deleted', data: { id } }, id);
    },
    // The pen gets a function, not a record, so each read sees the newest state; once the session
    // is removed, reading throws.
    pen: (id) => createSessionPen({ read: () => known(id), write, now }),
    emit(event, sessionId) {
      const seq = log().append(event, sessionId);
      const session = sessionId === undefined ? undefined : sessions.get(sessionId);
      // Looked up after the append and stored without a version step: only the head moves. An
      // event without a known session is still logged.
      if (session !== undefined) sessions.set(session.id, { ...session, head: seq });
    },
    forgetReceipts() {
      // Setting a key that the map already has neither adds an entry nor visits it again, so
      // replacing during the loop is fine.
      for (const session of sessions.values()) sessions.set(session.id, { ...session, receipts: {} });
    },
    renumber() {
      for (const session of sessions.values()) {
        const { epoch, ownerEpoch } = session.stop;
        // Messages, queue and version survive; what counts revisions starts over. Epoch e0 becomes
        // e1, and both stop epochs go up by one, so numbers from the earlier run can be told apart
        // from new ones.
        sessions.set(session.id, {
          ...session,
          head: 0,
          epoch: `e${Number(session.epoch.slice(1)) + 1}`,
          revision: 0,
          removed: [],
          stop: { epoch: epoch + 1, ownerEpoch: ownerEpoch + 1, count: 0, phase: 'idle' },
        });
      }
    },
  };
}
