// Brings a session up to date. A computer that knows the versions of everything is synced; of an older one as many pages are read
// again as the phone has loaded.
import { fieldsOf, isName, present, type JsonRecord } from '../../../../lib/json';
import { entryOf } from '../../../../lib/records';
import type { RequestBudget } from '../../../../lib/request-budget';
import { createSingleFlight } from '../../../../lib/single-flight';
import { requireCommitted } from '../../../../lib/transition';
import { isRefusal } from '../../../../lib/write-or-find';
import type { ReadingCalls } from '../clients/computer';
import { patiently } from '../clients/model/patiently';
import { isInReach } from '../connection/model/how-connected';
import type { Core, Reading } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { takeAsked } from './model/list-plan';
import { previewAtOf, takePage } from './model/page-plan';
import { withAsked, withoutDecided } from './model/projection/asked';
import { deriveOnce } from './model/projection/derive-once';
import { failLost, mayHaveLost } from './model/projection/fail-lost';
import { mergeHistoryPages } from './model/projection/session-page';
import { applyConversationHistoryPage, asMessagesPage, PAGE_SIZE, type PageRead, withoutEndedView } from './model/saved-page';
import { directoryOf } from './model/state/conversation';
import type { ReportRead } from './report-read';
import type { SavedSessions } from './saved-sessions';
import { whileListening } from './told-meanwhile';

const optional = <Value>(read: Promise<Value>): Promise<Value | undefined> => read.catch(() => undefined);

/** The newest pages in one, as many as `wanted` or as there are. */
async function readPages(
  calls: ReadingCalls,
  id: string,
  wanted: number,
  { timeoutMs, onBytes }: { readonly timeoutMs: number | undefined; readonly onBytes: (bytes: number) => void },
): Promise<Pick<PageRead, 'page' | 'loaded'>> {
  const load = async (options: object) => asMessagesPage(await calls.loadMessages(id, { limit: PAGE_SIZE, timeoutMs, ...options }));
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
  readonly isMissing: (sessionId: string) => Promise<boolean>;
  /** Its row says what was read. */
  readonly persistList: () => Promise<void>;
  readonly report: ReportRead;
  /** After every read of a session, also one that has failed. */
  readonly onRead: (sessionId: string, isRead: boolean) => void;
  /** The same where the computer gives pages of messages. */
  readonly onPages: (sessionId: string) => void;
}

export function createPageReads(
  core: Core,
  ask: Ask<'computer' | 'sync' | 'deletions'>,
  { saved, isMissing, persistList, report, onRead, onPages }: PageReadsDeps,
) {
  const { calls, clock, computerNow, domains, read, submit, reading } = core;
  const { conversations, interaction, sessions, mobileSync, ui } = domains;
  /** By the reads that they belong to, and by session. */
  const pages = createSingleFlight<string>();

  const readOlder = async (sessionId: string, job: Reading): Promise<boolean> => {
    const directory = directoryOf(read(), sessionId);
    const before = sessions.readProjection(sessionId);
    const wanted = before?.loadedHistoryPages ?? 1;
    const onBytes = (lastMessagesPageBytes: number) => {
      void submit([conversations.update(() => ({ lastMessagesPageBytes }), job.isCurrent)]);
    };
    const [[{ page, loaded }, statuses, permissions, questions, todos, queue], told] = job.take(
      await whileListening(core, () =>
        patiently((timeoutMs) =>
          ask.computer.read((_, at) => {
            const inSession = at(directory);
            const queue = optional(inSession.loadQueueSnapshot(sessionId).then(fieldsOf));
            const readNewest = () => readPages(inSession, sessionId, wanted, { timeoutMs, onBytes });
            return Promise.all([
              // What leaves the queue meanwhile is on the page then.
              mayHaveLost(before) ? queue.then(readNewest) : readNewest(),
              inSession.listSessionStatuses(),
              inSession.listPendingPermissions(),
              inSession.listPendingQuestions(),
              optional(inSession.listSessionTodos(sessionId)),
              queue,
            ]);
          }),
        ),
      ),
    );
    const at = computerNow();
    const { runtimeConfig } = read();
    const config = directory === '' ? runtimeConfig : { ...runtimeConfig, workspacePath: directory };
    const found = { sessionId, page, statuses: fieldsOf(statuses), config, at, told };
    const hasAsked = told.asked.has(sessionId);
    const run = mobileSync.cursor()?.boot;
    const derive = deriveOnce((current) => {
      const known = withoutEndedView(current, page, run);
      // The tasks that were asked for are the newer ones, unless the line has told others meanwhile.
      const isOutdated = todos !== undefined && known !== undefined && known.todos === before?.todos;
      const shown = applyConversationHistoryPage(isOutdated ? { ...known, todos: null } : known, { page, loaded, todos, queue }, at);
      const session = shown === undefined || queue === undefined ? shown : failLost(shown, before);
      if (session !== undefined && hasAsked) {
        // What was settled may have been told by the list of requests alone, which says nothing to the session.
        const { pendingPermissionsByConversation: open, pendingQuestionsByConversation: asked } = read();
        const shown = new Set([...(entryOf(open, sessionId) ?? []), ...(entryOf(asked, sessionId) ?? [])].map(({ id }) => id));
        const own = { ...session, ...present({ pendingInteractions: known?.pendingInteractions }) };
        return withoutDecided(own, { permissions: [], questions: [] }, shown);
      }
      return session && withAsked(session, sessionId, { permissions, questions }, at);
    });
    const after = () => derive(sessions.readProjection(sessionId));
    const { isCurrent } = job;
    const result = await submit([
      conversations.update(takePage(found, after), isCurrent),
      sessions.publishSession(sessionId, derive, () => present({ previewAt: previewAtOf(found, after()) }), isCurrent),
      interaction.update(
        takeAsked(new Set(hasAsked ? [] : [sessionId]), { permissions, questions }, (id) =>
          interaction.isQuestionGuarded(id, clock.wall()),
        ),
        isCurrent,
        queue && { id: sessionId, value: queue['stopEpisode'], clearWhenAbsent: false },
      ),
      ui.clearAfterRefresh(isCurrent),
    ]);
    requireCommitted(result, 'stale_read_cancelled');
    void saved.save(sessionId, '会话页').then(persistList);
    return page !== null;
  };

  /** Null when the computer is too old. */
  const syncOpen = async (job: Reading, budget: RequestBudget | undefined): Promise<true | null> => {
    if (!isInReach(read()) || job.take(await ask.sync.syncMobileState({ force: true, ...present({ budget }) })) === null) return null;
    const session = ask.sync.openSession();
    job.take(await (budget === undefined ? session : budget.run(() => session)));
    return true;
  };

  const readShared = (sessionId: string, job: Reading, budget: RequestBudget | undefined) => {
    const start = () =>
      readOlder(sessionId, job).finally(() => {
        if (job.isCurrent()) onPages(sessionId);
      });
    return pages.join(`${calls.readEpochs.currentReadEpoch().id} ${sessionId}`, start, budget?.signal);
  };

  /** Answers whether the session is up to date now. */
  return async function refreshConversation(sessionId: string, budget?: RequestBudget): Promise<boolean> {
    const job = reading();
    let fallback = '消息校订失败';
    // A newer computer is only asked for the open session: others are read when they are opened.
    if (isInReach(read()) && mobileSync.isModern() && read().activeSessionId !== sessionId) return false;
    // An older computer is asked in the session's workspace, which only its row tells.
    const isKnown = directoryOf(read(), sessionId) !== '' || sessions.readProjection(sessionId) !== undefined;
    try {
      const isSynced = await syncOpen(job, budget);
      fallback = '刷新消息失败';
      const isRead = job.take(isSynced ?? (await readShared(sessionId, job, budget)));
      onRead(sessionId, isRead);
      return isRead;
    } catch (error) {
      if (!job.isCurrent()) return false;
      onRead(sessionId, false);
      if (isKnown && isRefusal(error) && (await isMissing(sessionId).catch(() => false)))
        await ask.deletions.forget(sessionId, job.isCurrent);
      else report(job, error, fallback);
      return false;
    }
  };
}
