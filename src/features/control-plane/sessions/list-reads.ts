// Keeps the conversation list up to date. A computer that knows the versions of everything is synced; an older one is asked for the
// whole list, and for all that its sessions ask of the user.
import { fieldsOf, present } from '../../../../lib/json';
import { createSingleFlight } from '../../../../lib/single-flight';
import { requireCommitted } from '../../../../lib/transition';
import { isInReach } from '../connection/model/how-connected';
import type { Core, Reading } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { CHECKPOINT_SELECTIONS } from '../storage/model/checkpoint-selections';
import type { RefreshOptions } from './conversations';
import { normalizeSessionList, takeAsked, takeList } from './model/list-plan';
import { hasMoreThanSaved, readSavedRows, rowsToKeep } from './model/saved-list';
import { readWorkspaceDisplay } from './model/workspace-display';
import type { ReportRead } from './report-read';
import { whileListening } from './told-meanwhile';

/** How long a list is as good as new. */
const FRESH_MS = 15_000;

/** What may be missing of a list: then what is shown stays. */
const optional = <Value>(read: Promise<Value>): Promise<Value | null> => read.catch(() => null);

export function createListReads(core: Core, ask: Ask<'computer' | 'sync' | 'workspaces' | 'checkpoints', 'catchUp'>, report: ReportRead) {
  const { clock, computerNow, domains, read, submit, reading, cacheOwner, log, active } = core;
  const { conversations, interaction, workspace } = domains;
  const lists = createSingleFlight<AbortSignal>();
  const running = new Set<Promise<boolean>>();
  /** For somebody who looks at it. */
  let last: { readonly owner: string | null; readonly at: number } | undefined;
  let selected: Promise<void> | undefined;

  const isFresh = () => last?.owner === cacheOwner() && clock.monotonic() - last.at < FRESH_MS;

  const persistList = async () => {
    const owner = cacheOwner();
    if (owner === null) return;
    const state = read();
    const updates = [{ ...CHECKPOINT_SELECTIONS.sessionsList, data: rowsToKeep(state) }, workspace.snapshotUpdate(state)];
    try {
      await ask.checkpoints.commit(owner, updates);
    } catch {
      if (active()) log('probe', '会话列表私有缓存持久化失败（本轮未落盘）', false);
    }
  };

  const readOlder = async (job: Reading): Promise<boolean> => {
    const since = workspace.revision();
    const [[page, statuses, permissions, questions, view], told] = job.take(
      await whileListening(core, () =>
        ask.computer.read((calls) =>
          Promise.all([
            calls.listSessions(),
            calls.listSessionStatuses(),
            optional(calls.listPendingPermissions()),
            optional(calls.listPendingQuestions()),
            optional(calls.getWorkspace()),
          ]),
        ),
      ),
    );
    const sessions = normalizeSessionList(page);
    const ids = new Set(sessions.flatMap(({ id }) => (told.asked.has(id) ? [] : [id])));
    const display = readWorkspaceDisplay(view);
    const { isCurrent } = job;
    const result = await submit([
      conversations.update(
        takeList(sessions, { statuses: fieldsOf(statuses), config: read().runtimeConfig, at: computerNow(), told }),
        isCurrent,
      ),
      interaction.update(
        takeAsked(ids, { permissions, questions }, (id) => interaction.isQuestionGuarded(id, clock.wall())),
        isCurrent,
      ),
      domains.sessions.installMetadata(sessions, undefined, isCurrent),
      ...(display === null ? [] : [workspace.display(() => display, { since }, isCurrent)]),
      domains.ui.clearAfterRefresh(isCurrent),
    ]);
    requireCommitted(result, 'stale_read_cancelled');
    void persistList();
    if (display !== null) void ask.workspaces.probeWorkspaceVcs(display.current);
    return true;
  };

  const refresh = async ({ respectTtl = false, isQuiet = false, budget }: RefreshOptions): Promise<boolean> => {
    const job = reading();
    let fallback = '会话校订失败';
    try {
      const options = { force: !respectTtl, isWhole: last?.owner !== cacheOwner(), ...present({ budget }) };
      const isSynced = isInReach(read()) && (await ask.sync.syncMobileState(options)) !== null;
      fallback = '刷新会话失败';
      if (!isSynced) job.take(await lists.join(job.signal, () => readOlder(job), budget?.signal));
      last = { owner: job.take(cacheOwner()), at: clock.monotonic() };
      return true;
    } catch (error) {
      if (!isQuiet) report(job, error, fallback);
      return false;
    }
  };

  const listReads = {
    persistList,

    /** Answers whether the list is up to date now. */
    async refreshConversations(options: RefreshOptions = {}): Promise<boolean> {
      if (options.respectTtl === true && isFresh()) return true;
      const work = refresh(options);
      running.add(work);
      return work.finally(() => running.delete(work));
    },

    /** What was read before the choice may still be on its way: the list is read once more after that. */
    refreshSelectedWorkspace(): Promise<void> {
      // Older computers tell on each line of one workspace only.
      ask.later.catchUp.start();
      selected ??= Promise.allSettled(running).then(async () => {
        selected = undefined;
        await listReads.refreshConversations();
      });
      return selected;
    },

    /** Shows the list as it was kept, unless there is one. */
    async primeConversationList(): Promise<void> {
      const owner = cacheOwner();
      if (owner === null || read().conversations.length > 0) return;
      const isCurrent = () => cacheOwner() === owner;
      try {
        const rows = readSavedRows(await ask.checkpoints.load(owner, CHECKPOINT_SELECTIONS.sessionsList));
        if (rows === null) return;
        await submit([conversations.update(({ conversations: shown }) => (shown.length > 0 ? {} : { conversations: rows }), isCurrent)]);
        const list = await ask.checkpoints.load(owner, CHECKPOINT_SELECTIONS.syncList);
        await submit([
          conversations.update(
            ({ conversations: shown, hasMoreConversations }) => ({
              hasMoreConversations: hasMoreThanSaved(shown, list) ?? hasMoreConversations,
            }),
            isCurrent,
          ),
        ]);
      } catch {
        if (active()) log('probe', '会话列表缓存校验失败，保留原件并等待校订', false);
      }
    },
  };
  return listReads;
}
