// When the open session is read once more by itself: its view has a gap, a turn has just ended, or it came without any messages though it
// must have some. Other sessions are read when they are opened.
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

const SETTLED_MS = 1500;
const YOUNG_MS = 60_000;
const MOST_EMPTY_READS = 3;
const FIRST_EMPTY_PAUSE_MS = 200;

export function createReadAgain({ clock, gates, read, domains }: Core, ask: Ask<'link'>, refresh: (sessionId: string) => Promise<unknown>) {
  const { sessions } = domains;
  const settling = new Set<string>();
  const mending = new Set<string>();
  const empty = new Map<string, number>();
  /** They were not on screen when there was reason to read them. */
  const owed = new Set<string>();

  const isShown = (id: string) => read().activeSessionId === id && gates.isForeground();

  const mayBeEmpty = (id: string) => {
    const times = sessions.sessionTimes(id);
    const isYoung = times === undefined || times.updatedMs - times.createdMs < YOUNG_MS;
    return isYoung || sessions.readProjection(id)?.timeline.some(({ type }) => type === 'message') === true;
  };

  return {
    readAgain(id: string, why: 'gap' | 'settled' = 'gap') {
      if (!isShown(id)) {
        owed.add(id);
        return;
      }
      if (why === 'gap') {
        if (mending.has(id)) return;
        mending.add(id);
        void refresh(id).finally(() => mending.delete(id));
      } else if (!settling.has(id) && !ask.link.automaticRecoveryStopped()) {
        settling.add(id);
        clock.schedule(() => {
          settling.delete(id);
          if (isShown(id)) void refresh(id);
          else owed.add(id);
        }, SETTLED_MS);
      }
    },

    isOwed: (id: string) => owed.has(id),

    /** To be told of every read of a session, and whether it has succeeded. */
    noteRead(id: string, isRead: boolean) {
      if (isRead) owed.delete(id);
      else owed.add(id);
    },
    /** To be told when pages of a session were asked for, which may have come without messages. */
    scheduleEmptyProjectionRetry(id: string) {
      if (mayBeEmpty(id)) {
        empty.delete(id);
        return;
      }
      const count = empty.get(id) ?? 0;
      if (!isShown(id) || ask.link.automaticRecoveryStopped() || count === MOST_EMPTY_READS) return;
      empty.set(id, count + 1);
      clock.schedule(
        () => {
          if (isShown(id)) void refresh(id);
        },
        FIRST_EMPTY_PAUSE_MS * 2 ** count,
      );
    },
  };
}
export type ReadAgain = ReturnType<typeof createReadAgain>;
