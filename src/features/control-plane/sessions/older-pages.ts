// What lies further back in a session: older messages, and those that the model no longer sees.
import type { Job } from '../../../../lib/job';
import { isName, present } from '../../../../lib/json';
import { withEntry, withoutEntry } from '../../../../lib/records';
import { requireCommitted } from '../../../../lib/transition';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { applyHistoryPrepend } from './model/projection/history-page';
import { asMessagesPage, PAGE_SIZE } from './model/saved-page';
import { directoryOf } from './model/state/conversation';
import type { SavedSessions } from './saved-sessions';

/** `onFailed`: the session has to be read again before it can go on. */
export function createOlderPages(core: Core, ask: Ask<'computer' | 'sync'>, saved: SavedSessions, onFailed: (sessionId: string) => void) {
  const { computerNow, domains, read, submit, reading } = core;
  const { conversations, sessions, mobileSync } = domains;
  const running = new Map<string, Job>();

  const markLoading = (id: string, isLoading: boolean) =>
    submit([
      conversations.update(({ loadingOlderBySession: marks }) => ({
        loadingOlderBySession: isLoading ? withEntry(marks, id, true) : withoutEntry(marks, id),
      })),
    ]);

  /** At first only the newest messages are drawn: whoever reaches the top of them is still far from the oldest one. */
  const isFirstLook = (id: string) => {
    const drawn = sessions.readDrawing(id)?.projection;
    return drawn !== undefined && drawn.timeline[0]?.id !== sessions.readProjection(id)?.timeline[0]?.id;
  };

  return {
    /** Puts the page before the oldest message in front; answers whether there is more. */
    async loadOlderMessages(id: string): Promise<boolean> {
      const cursor = sessions.readProjection(id)?.historyCursor;
      if (cursor === undefined || cursor === null || isFirstLook(id) || running.get(id)?.isCurrent() === true) return false;
      const job = reading();
      const { isCurrent } = job;
      running.set(id, job);
      await markLoading(id, true);
      try {
        const load = () => ask.computer.read((_, at) => at(directoryOf(read(), id)).loadMessages(id, { limit: PAGE_SIZE, cursor }));
        const page = asMessagesPage(job.take(await load()));
        if (page === null) return false;
        const now = computerNow();
        const prepend = sessions.publishSession(
          id,
          (known) => (known?.historyCursor === cursor ? applyHistoryPrepend(known, page, now) : known),
          {},
          isCurrent,
        );
        requireCommitted(await submit([prepend]), 'stale_read_cancelled');
        sessions.invalidatePrimaryRequest(id);
        void saved.save(id, '翻页');
        // The copy of the computer's own window grows with what is shown.
        if (mobileSync.isModern() && read().activeSessionId === id) {
          await ask.sync
            .syncMobileState({ force: true })
            .then(ask.sync.openSession)
            .catch(() => null);
        }
        return isName(page['nextCursor']);
      } catch {
        // No more are offered until the session is read again.
        await submit([sessions.publishSession(id, (known) => known && { ...known, historyCursor: null }, {}, isCurrent)]);
        if (isCurrent()) onFailed(id);
        return false;
      } finally {
        // Also when another session was opened meanwhile.
        if (running.get(id) === job) {
          running.delete(id);
          await markLoading(id, false);
        }
      }
    },

    /** A page of the messages that a compaction has taken from the model, as the computer sends it. */
    async loadArchivePage(id: string, compactionId: string, cursor?: string): Promise<unknown> {
      const job = reading();
      const options = { limit: PAGE_SIZE, ...present({ cursor }) };
      return job.take(await ask.computer.read((_, at) => at(directoryOf(read(), id)).loadArchiveMessages(id, compactionId, options)));
    },
  };
}
