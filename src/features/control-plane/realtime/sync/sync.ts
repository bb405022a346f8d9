// Brings list, open session and questions to one cut through the computer's events: each is shown as soon as it is read, and all of
// it is written together, so that the next start shows exactly this.
import { isAbort, messageOf } from '../../../../../lib/coded-error';
import { RequestBudget } from '../../../../../lib/request-budget';
import { createSingleFlight } from '../../../../../lib/single-flight';
import type { MobileBootstrap } from '../../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { Core, Reading } from '../../runtime/core';
import type { Ask } from '../../runtime/services';
import { CHECKPOINT_SELECTIONS, deletedSessionSelection, sessionSelection } from '../../storage/model/checkpoint-selections';
import type { SnapshotChange, SnapshotWrite } from '../../storage/model/snapshot-change';
import type { SnapshotCursor } from '../../storage/model/snapshot-format';
import { createCutReads, type CutReads } from './cut-reads';
import { liveFacts } from '../live-facts';
import type { CachedList } from '../model/sync-cache/apply-list-reply';
import { sameOwner, type GlobalAuxRecord } from '../model/sync-cache/materialize-aux-reply';
import { isOutdated } from '../model/sync-failure';
import { createListPublisher } from './publish-list';
import { loadSavedSync, type SavedSync } from './restore-sync';
import { PAGE_SIZE, readMore, syncList } from './sync-list';
import { syncWindows } from './sync-windows';

interface SyncOptions {
  /** Whether the computer is asked anew where it stands. Default: yes. */
  readonly force?: boolean;
  readonly budget?: RequestBudget | undefined;
}

interface Sync {
  /** Answers the event up to which the app is in step now; null when the computer is too old. A run that is under way is joined. */
  run(options?: SyncOptions): Promise<SnapshotCursor | null>;
  /** What was kept of the last run, and how far the events had been applied. */
  saved(): Promise<SavedSync>;
  /** Answers whether there are more rows now. */
  loadMoreConversations(): Promise<boolean>;
}

/** What the phone holds of the computer that it is in step with. */
interface Holding {
  readonly saved: Promise<SavedSync>;
  isRestored: boolean;
  list?: CachedList | undefined;
  globalAux?: GlobalAuxRecord | undefined;
  auxVersion: string;
}

/** For a run as a whole. Each of its reads has a shorter limit of its own. */
const RUN_LIMIT_MS = 30_000;

export function createSync(core: Core, ask: Ask<'bootstrap' | 'computer' | 'checkpoints', 'catalog' | 'conversations' | 'answers'>): Sync {
  const { cacheOwner, clock, deps, domains, eventScope, read, reading, submit } = core;
  const { sessions, conversations } = domains;
  const publishList = createListPublisher(core, ask);
  const runs = createSingleFlight<AbortSignal>();
  let holding: Holding | undefined;
  let loadings = 0;

  domains.mobileSync.bindOwnerRuntime({
    resetOwnerFacts() {
      holding = undefined;
    },
    resetCheckpointFacts() {
      ask.checkpoints.resetFacts(null);
    },
  });

  const held = (): Holding =>
    (holding ??= { saved: loadSavedSync(ask.checkpoints, cacheOwner() ?? ''), isRestored: false, auxVersion: '' });

  /** The copies as they were kept, once for each computer. */
  const restore = async (job: Reading, boot: string): Promise<Holding> => {
    const { checkpoints } = ask;
    const own = held();
    const saved = job.take(await own.saved);
    if (checkpoints.appliedBoot() !== boot) {
      if (checkpoints.appliedBoot() !== null) sessions.resetSequenceMetadata();
      checkpoints.resetFacts(boot);
    }
    if (own.isRestored) return own;
    own.isRestored = true;
    for (const [id, fact] of saved.dirty) {
      if (fact.boot !== boot) continue;
      checkpoints.noteDirty(id, fact);
      sessions.noteAppliedSequence(id, fact.seq);
    }
    for (const [id, fact] of saved.receipts)
      if (fact.boot === boot && (checkpoints.receiptFact(id)?.seq ?? -1) < fact.seq) checkpoints.noteReceipts(id, fact);
    const { list, globalAux, auxVersion } = saved;
    return Object.assign(own, { list, globalAux, auxVersion });
  };

  const readsOf = (bootstrap: MobileBootstrap, job: Reading, budget: RequestBudget, own: Holding): CutReads =>
    createCutReads({
      bootstrap,
      job,
      budget,
      computer: ask.computer,
      isAuxKnown: bootstrap.contentHead.globalAux !== undefined || own.auxVersion === bootstrap.contentHead.aux,
      aux: {
        get: () => own.globalAux,
        set(record) {
          own.globalAux = record;
        },
      },
    });

  const loadedIds = () => [...new Set([...read().conversations.map(({ id }) => id), ...sessions.listProjectionIds()])];

  const isListKnown = ({ list, globalAux }: Holding, { bootstrap: { owner, contentHead }, isAuxKnown }: CutReads) => {
    const isGlobalKnown =
      contentHead.globalAux === undefined || (sameOwner(globalAux?.owner, owner) && globalAux?.contentVersion === contentHead.globalAux);
    return sameOwner(list?.owner, owner) && list?.contentVersion === contentHead.sessions && isAuxKnown && isGlobalKnown;
  };

  /** The copies, and everything that events change, as they are now. */
  const factsOf = ({ list, globalAux }: Holding, { contentHead }: MobileBootstrap, upTo: SnapshotCursor): readonly SnapshotChange[] => [
    ...liveFacts(core, ask, upTo),
    { ...CHECKPOINT_SELECTIONS.syncList, data: list },
    { ...CHECKPOINT_SELECTIONS.syncAux, data: { version: contentHead.aux } },
    ...(contentHead.globalAux === undefined ? [] : [{ ...CHECKPOINT_SELECTIONS.syncGlobalAux, data: globalAux }]),
  ];

  /** Sessions that the computer no longer has, unless they were made anew since the cut. */
  const dropGone = ({ sync: { tracked, readCut } }: MobileBootstrap): readonly SnapshotChange[] =>
    tracked.flatMap(({ sessionId: id, exists }) => {
      if (exists || sessions.appliedSequence(id) > readCut.seq) return [];
      sessions.deleteSession(id);
      const { boot, seq } = readCut;
      return [
        { ...sessionSelection(id, cacheOwner()), remove: true as const },
        { ...deletedSessionSelection(id), data: { boot, seq }, durable: true },
      ];
    });

  const publish = async (reads: CutReads, list: CachedList): Promise<readonly SnapshotWrite[]> => {
    try {
      await publishList(reads, list);
      return await syncWindows(core, ask.checkpoints, reads, (id) => {
        ask.later.conversations.readAgain(id, 'settled');
      });
    } catch (error) {
      if (domains.mobileSync.hasLeftOut()) sessions.markCanonicalViewsDirty();
      throw error;
    }
  };

  const syncTo = async (bootstrap: MobileBootstrap, job: Reading, budget: RequestBudget): Promise<SnapshotCursor> => {
    const { boot, seq } = bootstrap.sync.readCut;
    const own = await restore(job, boot);
    const reads = readsOf(bootstrap, job, budget, own);
    if (own.list === undefined || !isListKnown(own, reads)) {
      const { list, status } = await syncList(reads, own.list, loadedIds());
      own.list = list;
      if (status === 'reset') deps.diagnostics.telemetry.noteLinkResyncFull();
    }
    job.take(undefined);
    domains.mobileSync.showCut(boot, seq);
    const windows = await publish(reads, own.list);
    job.take(undefined);

    const events = domains.mobileSync.cursor();
    const upTo = { boot, scope: eventScope(), seq: events?.boot === boot ? Math.max(seq, events.seq) : seq };
    const gone = dropGone(bootstrap);
    ask.checkpoints.protectFacts();
    job.take(await ask.checkpoints.commit(cacheOwner() ?? '', [...windows, ...gone, ...factsOf(own, bootstrap, upTo)], { cursor: upTo }));
    own.auxVersion = bootstrap.contentHead.aux;
    return { ...upTo, seq };
  };

  const run = async (job: Reading, force: boolean, isRepeat = false): Promise<SnapshotCursor | null> => {
    const budget = new RequestBudget(clock, RUN_LIMIT_MS, [job.signal]);
    try {
      // An older computer has said once that it has none.
      const bootstrap = job.take(await ask.bootstrap.read({ force: force && domains.mobileSync.isModern(), budget }));
      return bootstrap?.capabilities.conditionalReads === true ? await syncTo(bootstrap, job, budget) : null;
    } catch (error) {
      // The cut was too old; from a new one it works.
      if (isRepeat || !isOutdated(job.caught(error))) throw error;
      return await run(job, true, true);
    } finally {
      budget.dispose();
      ask.later.catalog.save();
    }
  };

  const loadMore = async (job: Reading, isRepeat = false): Promise<boolean> => {
    const budget = new RequestBudget(clock, RUN_LIMIT_MS, [job.signal]);
    try {
      const bootstrap = job.take(await ask.bootstrap.read({ force: true, budget }));
      if (bootstrap === null) return false;
      const { boot, seq } = bootstrap.sync.readCut;
      const own = await restore(job, boot);
      const reads = readsOf(bootstrap, job, budget, own);
      const shown = read().conversations;
      own.list = await readMore(
        reads,
        shown.map(({ id }) => id),
        (own.list?.nextFrom ?? shown.length) + PAGE_SIZE,
      );
      await publishList(reads, own.list);
      job.take(await ask.checkpoints.commit(cacheOwner() ?? '', factsOf(own, bootstrap, { boot, scope: eventScope(), seq })));
      return true;
    } catch (error) {
      if (isRepeat || !isOutdated(job.caught(error))) throw error;
      return await loadMore(job, true);
    } finally {
      budget.dispose();
    }
  };

  return {
    run({ force = true, budget } = {}) {
      if (cacheOwner() === null) return Promise.resolve(null);
      const job = reading();
      return runs.join(job.signal, () => run(job, force), budget?.signal);
    },
    saved: () => held().saved,

    async loadMoreConversations() {
      const { loadingMoreConversations, hasMoreConversations } = read();
      if (loadingMoreConversations || !hasMoreConversations || cacheOwner() === null) return false;
      const own = ++loadings;
      const owner = cacheOwner();
      await submit([conversations.loadingMore(true)]);
      try {
        return await loadMore(reading());
      } catch (error) {
        const text = error instanceof Error ? messageOf(error) : '更多历史暂时无法加载';
        if (!isAbort(error)) await submit([domains.ui.notice('sync', text)]);
        return false;
      } finally {
        // Also when another session was opened meanwhile.
        await submit([conversations.loadingMore(false, () => own === loadings && owner === cacheOwner())]);
      }
    },
  };
}
