// Puts what the phone has saved into the store, step by step. Everything that the first screen can do without comes later and
// is dropped when the user has set it meanwhile.
import { codedError, messageOf } from '../../../../lib/coded-error';
import { isNumber, isText } from '../../../../lib/json';
import type { Command } from '../../../../lib/transition';
import { knownDevicesKey } from '../core/owner-keys';
import { RecoveryReason } from '../core/recovery-reason';
import { identityOf } from '../core/snapshot-owner';
import { DEFAULT_REMOTE_PREFERENCE } from '../storage/preferences';
import type { Core } from './core';
import { createHydration, type HydrationAttempt } from './hydration';
import { readSavedLogin } from './model/saved-login';
import { createNativeStartClock } from './native-start-clock';
import type { Ask } from './services';
import type { StartupMark } from './startup-timing';

type Needed = 'phone' | 'roster' | 'choice' | 'account' | 'apps' | 'favorites';

/** How much of a failure's text is kept. */
const MAX_MESSAGE = 1200;

function createPreparation(core: Core, ask: Ask<Needed, 'transportDiagnostics' | 'readiness' | 'recovery'>) {
  const { deps, clock, domains, read, submit } = core;
  const { storage, timing } = deps;
  const stamp = (...marks: readonly StartupMark[]) => {
    for (const mark of marks) timing[mark] = clock.wall();
  };

  const load = async <T>(name: 'config' | 'account' | 'preference' | 'identity' | 'lanEnabled', value: Promise<T>): Promise<T> => {
    try {
      const loaded = await value;
      stamp(`local_${name}At`);
      return loaded;
    } catch (error) {
      throw codedError(`local_state_failed:${name}:${messageOf(error).slice(0, MAX_MESSAGE)}`, { cause: error });
    }
  };

  const restoreMarks = async (isCurrent: () => boolean) => {
    const [pins, marks] = await Promise.all([storage.loadPinnedSessions(), storage.loadConversationReads()]);
    await submit([domains.ui.restoreConversationMarks(pins, marks, isCurrent), domains.conversations.reorderPinned()]);
  };

  const restoreDiagnostics = async (isCurrent: () => boolean) => {
    const before = read().diagnosticsUnlocked;
    const unlocked = await storage.loadDiagnosticsUnlocked();
    stamp('local_diagUnlockedAt');
    const untouched = () => isCurrent() && read().diagnosticsUnlocked === before;
    await submit([domains.ui.set({ diagnosticsUnlocked: unlocked }, untouched)]);
  };

  /** Until the services have answered, the computers of before stand there as offline. */
  const restoreDevices = async (isCurrent: () => boolean) => {
    const changes = domains.device.accountChanges();
    const known = await storage.loadKnownDevices(knownDevicesKey(identityOf(read())));
    const isOwn = () => isCurrent() && domains.device.accountChanges() === changes;
    await submit([domains.device.restoreOfflineRoster(known, isOwn)]);
  };

  const moveOldRecords = async () => {
    const moved = await storage.migrateContentCache();
    if (moved > 0) core.log('probe', `内容缓存已迁移至私有文件：${moved} 项`, true);
  };

  /** What only a signed-in user needs, and nobody waits for. */
  const catchUp = async (isCurrent: () => boolean) => {
    const phone = await storage.loadDeviceSession();
    const level = await storage.loadPowerSaveLevel();
    if (!isCurrent()) return;
    if (level !== 'performance') await submit([domains.ui.set({ powerSaveLevel: level }, isCurrent)]);
    const { accountUser, accountAccessToken, runtimeConfig } = read();
    if (accountAccessToken === null) return;
    const userId = accountUser?.id ?? '';
    if (phone?.registeredUserId !== userId)
      void ask.phone.registerCurrentDeviceSession(runtimeConfig.accountBaseUrl, accountAccessToken, userId);
    await ask.roster.refreshAvailableDevices();
  };

  return async ({ budget, check, isCurrent, isLastResort }: HydrationAttempt): Promise<void> => {
    /** Runs beside the rest; what it brings may also stay away. */
    const beside = (work: Promise<unknown>) => {
      work.catch(() => undefined);
    };
    const commit = async (...commands: readonly Command[]) => (await submit(commands)).status === 'committed';

    check();
    if (!(await commit(domains.hydration.begin(isCurrent)))) return;
    check();
    beside(deps.lanTickets.primeLanSession());
    const [config, account, preference] = await Promise.all([
      load('config', storage.loadRuntimeConfig()),
      load('account', storage.loadAccountSession()),
      load('preference', storage.loadRemotePreference()),
      load('identity', ask.phone.ensureDeviceSessionId()),
      load('lanEnabled', storage.loadLanDirectEnabled()),
    ]);
    check();
    if (preference !== DEFAULT_REMOTE_PREFERENCE) {
      stamp('preferenceMigratedAt');
      beside(storage.retireLegacyRemotePreference());
    }
    beside(restoreMarks(isCurrent));
    const diagnostics = restoreDiagnostics(isCurrent).catch(() => undefined);
    stamp('preferencesAt', 'accountAt');

    const saved = readSavedLogin(config, account, core.runtimeConfigDefaults, core.normalizeConfig);
    if (saved.foreign) await ask.account.clearStoredSessionForHydration(isCurrent);
    check();
    const restored = await commit(
      domains.account.restoreSession(saved.session, saved.config, isCurrent),
      domains.device.clearBinding(saved.session !== null),
      domains.workspace.clearBinding(),
      domains.connection.loginReset(),
      domains.ui.set({ remotePreference: DEFAULT_REMOTE_PREFERENCE }),
    );
    check();
    if (!restored) throw codedError('hydration_owner_changed');
    const { accessToken, endsAt } = saved.session ?? {};
    if (isText(accessToken) && isNumber(endsAt)) core.calls.admissions.lasts(accessToken, endsAt - clock.wall());

    if (read().accountUser !== null) {
      stamp('localChoiceStartedAt');
      await ask.choice.restoreAccountDeviceChoice({ config, account }, budget.signal);
      check();
      stamp('localChoiceCompletedAt');
      // The user can choose again, but only on a page that is there.
      if (read().deviceSelectionState === 'error' && !isLastResort) throw codedError('local_device_choice_unavailable');
      beside(restoreDevices(isCurrent));
      // The home page shows them: they are there when it is drawn, or it would move.
      await Promise.allSettled([ask.apps.restoreApps(), ask.favorites.restoreFavorites()]);
      check();
    }

    beside(
      deps.drafts.recoverDraftAttachmentBytes().catch((error: unknown) => {
        core.log('probe', `附件恢复保留原件：${messageOf(error)}`, false);
      }),
    );
    // A page that stands only for those who have unlocked it would else send them away.
    await diagnostics;
    check();
    // Saved data is on screen now: however late it is, the rest still comes.
    if (!(await commit(domains.hydration.ready(isCurrent))) || !isCurrent()) return;
    deps.diagnostics.traces.completeLocalStartupTrace();
    ask.later.readiness.note('local-frame');
    // How that goes, and how long it takes, is for the recovery to tell.
    if (read().selectedDeviceId !== null) ask.later.recovery.connect();
    ask.later.transportDiagnostics.hydrate();
    beside(moveOldRecords());
    beside(read().accountAccessToken === null ? ask.account.forgetLeaver() : catchUp(isCurrent));
  };
}

/** What the phone has saved, back in the store. */
export function createSavedState(core: Core, ask: Ask<Needed, 'transportDiagnostics' | 'readiness' | 'recovery'>) {
  const { deps, domains, gates, submit } = core;
  const prepare = createPreparation(core, ask);
  const { traces } = deps.diagnostics;
  const hydration = createHydration({
    ...core,
    timing: deps.timing,
    gates: { ...gates, nativeStartedClock: createNativeStartClock(gates, deps.timing) },
    canRecover: () => core.active() && core.hydrationAllowed() && gates.isForeground(),
    login: core.authentication.read,
    async prepare(attempt) {
      const { localStartupAttempt = 1, hydrateAt = core.clock.wall(), applicationStartedAt } = deps.timing;
      const startedAt = localStartupAttempt === 1 ? (applicationStartedAt ?? hydrateAt) : hydrateAt;
      traces.beginRecoveryTrace(RecoveryReason.LocalPreparation, localStartupAttempt, startedAt);
      try {
        await prepare(attempt);
      } catch (error) {
        if (!core.read().hydrated) traces.failRecoveryTrace(error instanceof Error ? error.message : 'local_state_unavailable');
        throw error;
      }
    },
    reportFailure(text, ready, isCurrent) {
      const told = ready ? domains.ui.notice('hydration', text, 'failure', isCurrent) : domains.hydration.failed(text, isCurrent);
      void submit([told, domains.connection.lifecycle('error')]);
    },
  });
  return {
    ...hydration,
    /** A change of the account ends the reading of saved data. Whoever makes one before all is there begins it anew. */
    thenHydrate:
      <Args extends readonly unknown[]>(action: (...args: Args) => Promise<void>) =>
      async (...args: Args): Promise<void> => {
        try {
          await action(...args);
        } finally {
          if (core.active() && !core.read().hydrated) await hydration.hydrate(true);
        }
      },
  };
}
