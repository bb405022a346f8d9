// The history of the computer's work sessions: brought up to date when the user asks for it, and for one session before a prompt
// goes to it, so that the phone knows what it adds to.
import { messageOf, tellUser } from '../../../../lib/coded-error';
import { fieldsOf, isName, listOf } from '../../../../lib/json';
import { lastingRead } from '../../../../lib/lasting-read';
import { entryOf, withoutEntry } from '../../../../lib/records';
import { createSerialQueue, type SerialQueue } from '../../../../lib/serial-queue';
import { createSingleFlight } from '../../../../lib/single-flight';
import type { WorkBatch } from '../../../../shared/agent-contract/work-batch';
import { homeWorkspace } from '../catalog/model/home-default';
import { isInReach } from '../connection/model/how-connected';
import { deviceCopy } from '../core/copy/copy';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { forgetSession } from '../sessions/model/deleted-session';
import type { WorkHistoryStorage } from '../storage/work-history-storage';
import type { IntentCapture } from './intent-scope';
import { createIntents } from './intents';
import { cursorsOf, joinBatch, nothingKept, readWorkHistoryText, type WorkCursors, type WorkHistory } from './model/work-history';
import { readWorkPages, readWorkSession } from './read-work-pages';
import { historyTexts } from './texts';

/** One owner's history. */
interface Shelf {
  readonly owner: string;
  readonly storage: WorkHistoryStorage;
  /** One question after another: a prompt waits for the one that is under way, not for all sessions. */
  readonly turns: SerialQueue;
  readonly ready: Promise<unknown>;
  kept: WorkHistory;
  /** Deleted sessions that the disk still has, be it for another workspace. */
  readonly gone: Set<string>;
  /** What is about to happen on the disk. */
  readonly awaited: Set<string>;
}

const SAVE_AFTER_MS = 1000;
/** The list of thousands of sessions has many pages. */
const LIST_LIMIT_MS = 30_000;

type Alignment = 'aligned' | 'timeout' | 'account_changed' | 'failed';

export function createWorkHistory(core: Core, ask: Ask<'link' | 'reach' | 'computer' | 'bootstrap' | 'deletions'>) {
  const { authentication, clock, deps, domains, log, read, submit } = core;
  const { act } = createIntents(core, ask);
  const alignments = createSingleFlight<string>({ abortWhenLeft: true });
  let shelf: Shelf | undefined;

  /** Nobody waits for the disk: what it lacks is read again after the next start. */
  const soon = (own: Shelf, name: 'write' | 'forget', work: () => Promise<void>) => {
    if (own.awaited.has(name)) return;
    own.awaited.add(name);
    const login = authentication.read();
    clock.schedule(() => {
      own.awaited.delete(name);
      // After a sign-out nothing is to stay on the phone.
      if (authentication.read() !== login) return;
      work().catch(() => {
        log('probe', '工作历史未落盘，下次同步补齐', false);
      });
    }, SAVE_AFTER_MS);
  };

  /** That of the present account, computer and workspace; undefined while there is none. */
  const shelfNow = (): Shelf | undefined => {
    const state = read();
    const { accountUser, runtimeConfig } = state;
    const { environment, deviceId } = runtimeConfig;
    if (!accountUser?.id || deviceId === '') return undefined;
    const owner = JSON.stringify([environment, accountUser.id, 'work', 'pc', deviceId, homeWorkspace(state)]);
    if (shelf?.owner === owner) return shelf;
    const storage = deps.storage.workHistoryStorage(owner);
    // A prompt waits for it: a disk that does not read must not keep that from going out.
    const load = async () => {
      opened.kept = readWorkHistoryText(await storage.read().catch(() => null));
    };
    const opened: Shelf = {
      owner,
      storage,
      turns: createSerialQueue(),
      ready: Promise.resolve().then(load),
      kept: nothingKept,
      gone: new Set(),
      awaited: new Set(),
    };
    shelf = opened;
    return opened;
  };

  /** Deletes what is kept of sessions that the computer no longer has. Those on screen are left to the list of conversations. */
  const forgetMissing = async (kept: readonly string[], list: () => Promise<readonly string[]>) => {
    const ids = new Set(await list());
    if (ids.size === 0) return;
    for (const { id } of read().conversations) ids.add(id);
    const missing = kept.filter((id) => !ids.has(id));
    for (const id of missing) await submit(forgetSession(domains, id));
    await ask.deletions.forgetCopies(missing);
  };

  const readHistory = async (given: WorkCursors, signal?: AbortSignal, sessionId?: string): Promise<WorkBatch> => {
    await ask.reach.computer(signal);
    if (!isInReach(read())) throw tellUser(deviceCopy().workHistory.offline);
    const own = shelfNow();
    if (own === undefined) throw tellUser(historyTexts.nobody);
    // Right after a lost connection the computer may not have said yet what it can do.
    if (!ask.bootstrap.keepsWorkHistory()) await ask.bootstrap.freshMobileBootstrap();
    if (!ask.bootstrap.keepsWorkHistory()) throw tellUser(deviceCopy().workHistory.unsupported);

    const work = async ({ controller, take }: IntentCapture) => {
      const check = <T>(value: T): T => {
        take(undefined);
        if (shelfNow() !== own) throw tellUser(historyTexts.changed);
        return value;
      };
      check(await own.ready);
      const keep = (batch: WorkBatch) => {
        const listed = read().conversations.map(({ id }) => id);
        own.kept = joinBatch(own.kept, batch, clock.wall(), listed);
        if (batch.sessions.length > 0) soon(own, 'write', () => own.storage.write(JSON.stringify(own.kept)));
      };
      // Each question has its own time: on a computer with many sessions there are more than a hundred.
      const pages = {
        cursors: { ...given, ...cursorsOf(own.kept) },
        read: (cursors: WorkCursors, id?: string) =>
          own.turns.run(async () => {
            const batch = check(await ask.computer.read((calls) => calls.readWorkBatch(cursors, controller.signal, id)));
            keep(batch);
            return batch;
          }),
        async list() {
          const { sessions } = fieldsOf(check(await ask.computer.read((calls) => calls.listSessions(), LIST_LIMIT_MS)));
          return listOf(sessions)
            .map((session) => fieldsOf(session)['id'])
            .filter(isName);
        },
        keep,
      };
      if (sessionId !== undefined) return readWorkSession(pages, sessionId);
      const batch = await readWorkPages(pages);
      // What was deleted unheard is in no answer. Nobody waits for that.
      void forgetMissing(Object.keys(own.kept.sessions), pages.list).catch(() => undefined);
      return batch;
    };
    return act('', work, { signal });
  };

  return {
    readWorkHistory: (cursors: WorkCursors, signal: AbortSignal, sessionId?: string) => readHistory(cursors, signal, sessionId),

    /** What the phone keeps; null while nobody is signed in or no computer is chosen. */
    async loadWorkHistory(): Promise<WorkHistory | null> {
      const own = shelfNow();
      await own?.ready;
      return own === undefined || shelfNow() !== own ? null : own.kept;
    },

    /** The computer has deleted the sessions: no workspace's history keeps anything of them. */
    async forgetWork(sessionIds: readonly string[]): Promise<void> {
      const own = shelfNow();
      if (own === undefined) return;
      await own.ready;
      for (const id of sessionIds) {
        own.gone.add(id);
        if (entryOf(own.kept.sessions, id) !== undefined) own.kept = { ...own.kept, sessions: withoutEntry(own.kept.sessions, id) };
      }
      soon(own, 'forget', () => {
        const ids = [...own.gone];
        own.gone.clear();
        return own.storage.forget(ids);
      });
    },

    /** Never fails. "aligned" also where there is nothing to align. */
    async alignWorkBeforeSend(sessionId: string, { budget, isCurrent }: IntentCapture): Promise<Alignment> {
      const { conversations, runtimeConfig } = read();
      const row = conversations.find(({ id }) => id === sessionId);
      const own = shelfNow();
      const directory = row?.directory || (own && entryOf(own.kept.sessions, sessionId)?.directory);
      if (own === undefined || !directory || !ask.bootstrap.keepsWorkHistory()) return 'aligned';
      if (row !== undefined && row.deviceId !== runtimeConfig.deviceId) return 'account_changed';
      try {
        const key = `${own.owner} ${sessionId}`;
        const bringUp = async (signal: AbortSignal): Promise<WorkBatch> => {
          const asked = shelfNow();
          try {
            return await lastingRead(
              () => readHistory({}, signal, sessionId),
              () => signal.aborted,
            );
          } catch (error) {
            // Another workspace was chosen meanwhile, which is nothing to the session: right after a start the phone learns of that late.
            if (signal.aborted || shelfNow() === asked) throw error;
            return bringUp(signal);
          }
        };
        await budget.run(() => alignments.join(key, bringUp, budget.signal));
        return isCurrent() ? 'aligned' : 'account_changed';
      } catch (error) {
        if (!isCurrent()) return 'account_changed';
        return messageOf(error) === 'request_timeout' ? 'timeout' : 'failed';
      }
    },
  };
}
