// Brings a session up to date. A computer that knows the versions of everything is synced; of an older one as many pages are read
// again as the phone has loaded.
import { fieldsOf, isName, present, type JsonRecord } from '../../../../lib/json';
import { isInReach } from '../connection/model/is-in-reach';
import { createSingleFlight } from '../../../../lib/single-flight';
import type { RequestBudget } from '../../../../lib/request-budget';
import { requireCommitted } from '../../../../lib/transition';
import type { ComputerCalls } from '../clients/computer';
import type { Core, Reading } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { takeAsked } from './model/list-plan';
import { previewAtOf, takePage } from './model/page-plan';
import { withAsked } from './model/projection/asked';
import { deriveOnce } from './model/projection/derive-once';
import { mergeHistoryPages } from './model/projection/session-page';
import { applyConversationHistoryPage, asMessagesPage, PAGE_SIZE, type PageRead } from './model/saved-page';
import { directoryOf } from './model/state/conversation';
import type { ReportRead } from './report-read';
import type { SavedSessions } from './saved-sessions';
import { whileListening } from './told-meanwhile';

const optional = <Value>(read: Promise<Value>): Promise<Value | undefined> => read.catch(() => undefined);

/** The newest pages in one, as many as `wanted` or as there are. */
async function readPages(
  calls: ComputerCalls,
  id: string,
  wanted: number,
  onBytes: (bytes: number) => void,
): Promise<Pick<PageRead, 'page' | 'loaded'>> {
  const load = async (options: object) => asMessagesPage(await calls.loadMessages(id, { limit: PAGE_SIZE, ...options }));
  let page = await load({ onBytes });
  let loaded = 1;
  while (page !== null && loaded < wanted && isName(page['nextCursor'])) {
    const older: JsonRecord | null = await load({ cursor: page['nextCursor'] });
    if (older === null) break;
    page = mergeHistoryPages(older, page);
    loaded++;
  }
  return { page, loaded };
}

interface PageReadsDeps {
  readonly saved: SavedSessions;
  /** Its row says what was read. */
  readonly keepList: () => Promise<void>;
  readonly report: ReportRead;
  /** After every read of a whole session, also one that has failed. */
  readonly onRead: (sessionId: string, isRead: boolean) => void;
}

export function createPageReads(core: Core, ask: Ask<'computer' | 'sync'>, { saved, keepList, report, onRead }: PageReadsDeps) {
  const { calls, clock, domains, read, submit, reading } = core;
  const { conversations, interaction, sessions, mobileSync, ui } = domains;
  /** By the reads that they belong to, and by session. */
  const pages = createSingleFlight<string>();

  const readOlder = async (sessionId: string, job: Reading): Promise<boolean> => {
    const directory = directoryOf(read(), sessionId);
    const before = sessions.readProjection(sessionId);
    const wanted = before?.loadedHistoryPages ?? 1;
    const noteBytes = (lastMessagesPageBytes: number) => {
      void submit([conversations.update(() => ({ lastMessagesPageBytes }), job.isCurrent)]);
    };
    const [[{ page, loaded }, statuses, permissions, questions, todos, queue], told] = job.take(
      await whileListening(core, () =>
        ask.computer.read((_, at) => {
          const inSession = at(directory);
          return Promise.all([
            readPages(inSession, sessionId, wanted, noteBytes),
            inSession.listSessionStatuses(),
            inSession.listPendingPermissions(),
            inSession.listPendingQuestions(),
            optional(inSession.listSessionTodos(sessionId)),
            optional(inSession.loadQueueSnapshot(sessionId).then(fieldsOf)),
          ]);
        }),
      ),
    );
    const at = clock.wall();
    const { runtimeConfig } = read();
    const config = directory === '' ? runtimeConfig : { ...runtimeConfig, workspacePath: directory };
    const found = { sessionId, page, statuses: fieldsOf(statuses), config, at, told: told.status };
    const hasAsked = told.asked.has(sessionId);
    const derive = deriveOnce((known) => {
      // The tasks that were asked for are the newer ones, unless the line has told others meanwhile.
      const isOutdated = todos !== undefined && known !== undefined && known.todos === before?.todos;
      const session = applyConversationHistoryPage(isOutdated ? { ...known, todos: null } : known, { page, loaded, todos, queue }, at);
      if (session !== undefined && hasAsked) return { ...session, ...present({ pendingInteractions: known?.pendingInteractions }) };
      return session && withAsked(session, sessionId, { permissions, questions }, at);
    });
    const after = () => derive(sessions.readProjection(sessionId));
    const { isCurrent } = job;
    const result = await submit([
      conversations.update(takePage(found, after), isCurrent),
      sessions.publishSession(sessionId, derive, () => present({ previewAt: previewAtOf(found, after()) }), isCurrent),
      interaction.update(
        takeAsked(new Set(hasAsked ? [] : [sessionId]), { permissions, questions }, (id) => interaction.wasAnswered(id, at)),
        isCurrent,
        queue && { id: sessionId, value: queue['stopEpisode'], clearWhenAbsent: false },
      ),
      ui.clearAfterRefresh(isCurrent),
    ]);
    requireCommitted(result, 'stale_read_cancelled');
    void saved.save(sessionId, '会话页').then(keepList);
    return page !== null;
  };

  /** Answers whether the session is up to date now. */
  return async function refreshConversation(sessionId: string, budget?: RequestBudget): Promise<boolean> {
    const job = reading();
    const isOpen = () => read().activeSessionId === sessionId;
    let fallback = '消息校订失败';
    try {
      if (isInReach(read())) {
        // Of the others such a computer is asked when they are opened.
        if (mobileSync.isModern() && !isOpen()) return false;
        if (job.take(await ask.sync.run({ force: true, ...present({ budget }) })) !== null) return isOpen();
      }
      fallback = '刷新消息失败';
      const key = `${calls.readEpochs.currentReadEpoch().id} ${sessionId}`;
      const start = async () => {
        let isRead = false;
        try {
          isRead = await readOlder(sessionId, job);
          return isRead;
        } finally {
          if (job.isCurrent()) onRead(sessionId, isRead);
        }
      };
      return job.take(await pages.join(key, start, budget?.signal));
    } catch (error) {
      report(job, error, fallback);
      return false;
    }
  };
}
