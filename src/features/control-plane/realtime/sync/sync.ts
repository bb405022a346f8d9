// Brings list, questions and open session to one cut through the computer's events: each is shown as soon as it is read, and all of
// it is written together, so that the next start shows exactly this.
//
// A session that is long in coming, or that cannot be read at all, holds up nothing else: the phone is in step without it, and the
// session counts as one to be read.
import { isAbort, messageOf } from '../../../../../lib/coded-error';
import { RequestBudget } from '../../../../../lib/request-budget';
import { createKeyedQueue } from '../../../../../lib/serial-queue';
import { createSingleFlight } from '../../../../../lib/single-flight';
import { failureText } from '../../core/failure-text';
import type { Core, Reading } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { forgetSession } from '../../sessions/model/deleted-session';
import type { SnapshotWrite } from '../../storage/model/snapshot-change';
import type { CheckpointCursor } from '../../storage/model/snapshot-format';
import type { CachedList } from '../model/sync-cache/apply-list-reply';
import { sameOwner } from '../model/sync-cache/materialize-aux-reply';
import { isOutdated } from '../model/sync-failure';
import { createCopies, type Copies } from './copies';
import { createCutReads, type CutReads } from './cut-reads';
import { createMobileAuxBindings } from './publish-list';
import type { SavedSync } from './restore-sync';
import { holds, readMore, syncList } from './sync-list';
import { syncWindows } from './sync-windows';

interface SyncOptions {
  /** Whether the computer is asked anew where it stands. Default: yes. */
  readonly force?: boolean;
  /** The list is read as if nothing had been kept of it: somebody on the way may have changed it and left its version as it was. */
  readonly isWhole?: boolean;
  readonly budget?: RequestBudget | undefined;
}

interface Sync {
  /** Answers the event up to which the app is in step now; null when the computer is too old. A run that is under way is joined. */
  syncMobileState(options?: SyncOptions): Promise<CheckpointCursor | null>;
  /** Settles when the open session is there, too, as far as the last run has asked for it; fails when it could not be read. */
  openSession(): Promise<void>;
  /** What was kept of the last run, and how far the events had been applied. */
  saved(): Promise<SavedSync>;
  /** Answers whether there are more rows now. */
  loadMoreConversations(pages?: number): Promise<boolean>;
}

/** For a run as a whole. Each of its reads has a shorter limit of its own. */
const RUN_LIMIT_MS = 30_000;
/** How long everything else waits for the open session. */
export const SESSION_MS = 1500;

export function createSync(
  core: Core,
  ask: Ask<'bootstrap' | 'computer' | 'checkpoints' | 'deletions', 'catalog' | 'conversations' | 'answers'>,
): Sync {
  const { cacheOwner, clock, deps, domains, eventScope, log, read, reading, submit } = core;
  const { sessions, conversations } = domains;
  const publishAux = createMobileAuxBindings(core, ask);
  const copies = createCopies(core, ask);
  const runs = createSingleFlight<AbortSignal>();
  /** By the run of the computer's program: on a slow line two reads of one session at a time would only be slower. */
  const sessionReads = createKeyedQueue<string>();
  let openSession: Promise<unknown> = Promise.resolve();
  let loadings = 0;

  const loadedIds = () => {
    const { activeSessionId, conversations: rows } = read();
    const open = activeSessionId === null ? [] : [activeSessionId];
    return [...new Set([...open, ...rows.map(({ id }) => id), ...sessions.listProjectionIds()])];
  };

  const isListKnown = ({ list, globalAux }: Copies, { bootstrap: { owner, contentHead, sync }, isAuxKnown }: CutReads) => {
    const isGlobalKnown =
      contentHead.globalAux === undefined || (sameOwner(globalAux?.owner, owner) && globalAux?.contentVersion === contentHead.globalAux);
    if (list === undefined || !sameOwner(list.owner, owner) || list.contentVersion !== contentHead.sessions) return false;
    return isAuxKnown && isGlobalKnown && (sync.active === undefined || holds(list, sync.active.sessionId));
  };

  const readList = async (own: Copies, reads: CutReads): Promise<CachedList> => {
    const before = own.list;
    const { list, status } = await syncList(reads, before, loadedIds());
    // More rows were loaded meanwhile: they stay.
    if (own.list !== before) return readList(own, reads);
    if (status === 'reset') deps.diagnostics.telemetry.noteLinkResyncFull();
    return (own.list = list);
  };

  /** Deletes the copies of sessions that the computer no longer has, unless they were made anew since the cut. */
  const clearGone = async ({ gone, bootstrap: { sync }, job }: CutReads): Promise<readonly string[]> => {
    const ids = [...gone].filter((id) => sessions.appliedSequence(id) <= sync.readCut.seq);
    // A full disk keeps nobody from being in step.
    job.take(await ask.deletions.forgetCopies(ids).catch(() => undefined));
    return ids;
  };

  /** Answers what belongs on disk of the open session; nothing while it is still on its way. */
  const publishSession = async (reads: CutReads, budget: RequestBudget): Promise<readonly SnapshotWrite[]> => {
    const { active, readCut } = reads.bootstrap.sync;
    const patience = budget.child([], SESSION_MS);
    const own = sessionReads.run(readCut.boot, () =>
      syncWindows(core, ask.checkpoints, reads, (id) => {
        ask.later.conversations.readAgain(id, 'settled');
      }),
    );
    openSession = own;
    try {
      return await patience.run(() => own);
    } catch (error) {
      const failure = reads.job.caught(error);
      if (isOutdated(failure)) throw failure;
      log('stream', `会话未就绪，其余已同步：${messageOf(failure)}`, false);
      if (active !== undefined) sessions.markDirty(active.sessionId);
      return [];
    } finally {
      patience.dispose();
    }
  };

  const publish = async (reads: CutReads, list: CachedList, budget: RequestBudget): Promise<readonly SnapshotWrite[]> => {
    try {
      await publishAux(reads, list);
      return await publishSession(reads, budget);
    } catch (error) {
      if (domains.mobileSync.hasLeftOut()) sessions.markCanonicalViewsDirty();
      throw error;
    }
  };

  /** Runs work at a new cut through the computer's events. Answers null when the computer is too old for one. */
  const atCut = async <Result>(
    job: Reading,
    force: boolean,
    work: (reads: CutReads, own: Copies, budget: RequestBudget) => Promise<Result>,
    isRepeat = false,
  ): Promise<Result | null> => {
    const budget = new RequestBudget(clock, RUN_LIMIT_MS, [job.signal]);
    try {
      const bootstrap = job.take(await ask.bootstrap.freshMobileBootstrap({ force, budget }));
      if (bootstrap?.capabilities.conditionalReads !== true) return null;
      const own = await copies.restore(job, bootstrap.sync.readCut.boot);
      const { globalAux, aux } = bootstrap.contentHead;
      const reads = createCutReads({
        bootstrap,
        job,
        budget,
        computer: ask.computer,
        isAuxKnown: globalAux !== undefined || own.auxVersion === aux,
        aux: {
          get: () => own.globalAux,
          set(record) {
            own.globalAux = record;
          },
        },
      });
      return await work(reads, own, budget);
    } catch (error) {
      // The cut was too old; from a new one it works.
      if (isRepeat || !isOutdated(job.caught(error))) throw error;
      return await atCut(job, true, work, true);
    } finally {
      budget.dispose();
    }
  };

  const syncTo = async (reads: CutReads, own: Copies, budget: RequestBudget): Promise<CheckpointCursor> => {
    const { bootstrap, job } = reads;
    const { boot, seq } = bootstrap.sync.readCut;
    const list = own.list !== undefined && isListKnown(own, reads) ? own.list : await readList(own, reads);
    job.take(undefined);
    domains.mobileSync.showCut(boot, seq);
    const windows = await publish(reads, list, budget);
    job.take(undefined);

    const events = domains.mobileSync.cursor();
    const upTo = { boot, scope: eventScope(), seq: events?.boot === boot ? Math.max(seq, events.seq) : seq };
    const gone = await clearGone(reads);
    ask.checkpoints.protectFacts();
    job.take(await copies.keep(own, bootstrap, upTo, windows, { cursor: upTo }));
    own.auxVersion = bootstrap.contentHead.aux;
    deps.timing.snapshotSyncCompleteAt = clock.wall();
    // If the open session is among them, this work ends with it, and begins anew without it.
    for (const id of gone) await submit(forgetSession(domains, id, job.isCurrent));
    return { ...upTo, seq };
  };

  /** Null when the computer is too old. */
  const loadMore = (job: Reading, pages: number): Promise<true | null> =>
    atCut(job, false, async (reads, own) => {
      const { readCut } = reads.bootstrap.sync;
      const before = own.list;
      const shown = read().conversations.map(({ id }) => id);
      const list = await readMore(reads, before, shown, pages);
      // The list was read as of a later cut meanwhile: what has gone since must not come back.
      if (own.list !== before) return loadMore(job, pages);
      own.list = list;
      await publishAux(reads, list);
      const gone = await clearGone(reads);
      job.take(await copies.keep(own, reads.bootstrap, { boot: readCut.boot, scope: eventScope(), seq: readCut.seq }));
      for (const id of gone) await submit(forgetSession(domains, id, job.isCurrent));
      return true;
    });

  const sync: Sync = {
    syncMobileState({ force = true, isWhole = false, budget } = {}) {
      if (cacheOwner() === null) return Promise.resolve(null);
      const job = reading();
      const begin: typeof syncTo = (reads, own, limit) => {
        if (isWhole) Object.assign(own, { list: undefined, globalAux: undefined });
        return syncTo(reads, own, limit);
      };
      const run = () =>
        // An older computer has said once that it has none.
        atCut(job, force && domains.mobileSync.isModern(), begin).finally(() => {
          ask.later.catalog.flushPersistence();
        });
      return isWhole ? run() : runs.join(job.signal, run, budget?.signal);
    },
    async openSession() {
      const asked = openSession;
      try {
        await asked;
      } catch (error) {
        if (!isOutdated(error)) throw error;
        if (openSession === asked) await sync.syncMobileState();
        await openSession;
      }
    },
    saved: copies.saved,

    async loadMoreConversations(pages = 1) {
      const { loadingMoreConversations, hasMoreConversations } = read();
      if (loadingMoreConversations || !hasMoreConversations || cacheOwner() === null) return false;
      const own = ++loadings;
      const owner = cacheOwner();
      await submit([conversations.loadingMore(true)]);
      try {
        return (await loadMore(reading(), pages)) ?? false;
      } catch (error) {
        if (!isAbort(error)) await submit([domains.ui.notice('sync', failureText(error, '更多历史暂时无法加载'))]);
        return false;
      } finally {
        // Also when another session was opened meanwhile.
        await submit([conversations.loadingMore(false, () => own === loadings && owner === cacheOwner())]);
      }
    },
  };
  return sync;
}
