// Which computer the phone works with: the one that the user has chosen, and no other. The choice is kept for each account.
//
// It is saved before anything shows it, so that what the user sees chosen is chosen at the next start too.
import { tellUser } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import { requireCommitted } from '../../../../lib/transition';
import { failureText } from '../core/failure-text';
import { deviceChoiceOwner, pcCacheOwner } from '../core/owner-keys';
import type { PersistedRuntimeConfig, RuntimeConfig } from '../core/runtime-config';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { AccountSession } from '../storage/account-records';
import { CHECKPOINT_SELECTIONS } from '../storage/model/checkpoint-selections';
import { controlSnapshotOwner, SnapshotIntegrityError } from '../storage/model/snapshot-format';
import { createDeviceCommits } from './account-commits';
import { isComputerDevice } from './model/computer';
import { decodeDeviceChoice, DEVICE_CHOICE_INVALID } from './model/device-choice';
import { OWNER_CHANGED, startOwnerJob, type OwnerJob } from './owner-job';

/** What the phone had saved before the present login. */
interface SavedBefore {
  readonly config: Partial<PersistedRuntimeConfig> | null;
  readonly account: Partial<AccountSession> | null;
}

const PLACE = CHECKPOINT_SELECTIONS.deviceChoice;
const nothingSaved: SavedBefore = { config: null, account: null };

const isDamaged = (error: unknown) =>
  error instanceof SnapshotIntegrityError || (error instanceof Error && error.message === DEVICE_CHOICE_INVALID);

export function createDeviceChoice(core: Core, ask: Ask<'workspaces' | 'conversations' | 'roster' | 'recovery'>) {
  const { read } = core;
  const { device } = core.domains;
  const { snapshots } = core.deps;
  const commits = createDeviceCommits(core);
  /** Under way, by owner. */
  const choosing = new Map<string, Promise<RuntimeConfig>>();
  let restores = 0;

  const loadChoice = async (owner: string) => {
    const fact = await snapshots.load(owner, PLACE.domain, PLACE.key);
    return fact === null ? null : decodeDeviceChoice(fact.data, owner).deviceId;
  };
  const saveChoice = (owner: string, deviceId: string) =>
    snapshots.commit(owner, [{ ...PLACE, data: { version: 1, owner, deviceId }, durable: true }], { isCopy: true });

  /** A saved configuration says nothing of a computer that was reached through other services. */
  const savedFor = (owner: string, config: SavedBefore['config']) => {
    const nothing = { deviceId: '', pcBaseUrl: '', workspacePath: '' };
    const saved = { ...read().runtimeConfig, ...nothing, ...config, accountId: read().accountUser?.id ?? null };
    return deviceChoiceOwner(saved) === owner ? saved : { ...saved, ...nothing };
  };

  /** Older versions kept the computer in the configuration. It counts when the phone has worked with it for this very account. */
  const computerOfOlderVersion = async (owner: string, { config, account }: SavedBefore): Promise<string | null> => {
    const saved = savedFor(owner, config);
    const pcOwner = pcCacheOwner(saved);
    if (pcOwner === null || account?.user?.id !== saved.accountId || account.environment !== config?.environment) return null;
    const checkpoint = await snapshots.loadCheckpoint(controlSnapshotOwner(pcOwner)).catch(() => null);
    return checkpoint !== null && Object.keys(checkpoint.entries).length > 0 ? saved.deviceId : null;
  };

  /** Where the roster knows a computer to be, else what the configuration says of it. */
  const configFor = (deviceId: string): RuntimeConfig => {
    const { availableDevices, runtimeConfig: config } = read();
    const known = availableDevices.find(({ id }) => id === deviceId);
    const current = config.deviceId === deviceId ? config : { pcBaseUrl: '', workspacePath: '' };
    return {
      ...config,
      deviceId,
      pcBaseUrl: known?.pcBaseUrl ?? current.pcBaseUrl,
      workspacePath: known?.workspacePath ?? current.workspacePath,
    };
  };

  /** What was kept of the computer stands there before it answers. */
  const showKept = () => {
    void ask.conversations.primeConversationList();
    void ask.workspaces.primeFromCache();
  };

  /** Answers where the computer is to be looked for. */
  const choose = async (deviceId: string, job: OwnerJob): Promise<RuntimeConfig> => {
    try {
      const computer = read().availableDevices.find((candidate) => candidate.id === deviceId && isComputerDevice(candidate));
      if (computer === undefined) throw tellUser('未找到所选的电脑');
      if (computer.status === 'offline') throw tellUser('这台电脑当前离线，请在电脑端登录后重试');
      // A store that cannot be read is left alone; a choice that is damaged gives way to the new one.
      job.take(
        await loadChoice(job.owner).catch((error: unknown) => {
          if (!isDamaged(error)) throw error;
        }),
      );
      job.take(await saveChoice(job.owner, deviceId));
      const config = configFor(deviceId);
      // What a restore has read by now is out of date.
      restores++;
      requireCommitted(await commits.choice(device.restoreSelection(config, job.isCurrent), config.workspacePath), OWNER_CHANGED);
      showKept();
      // Without it the next start would not know the computer's address at home.
      core.deps.storage.saveRuntimeConfig(read().runtimeConfig).catch(() => undefined);
      return config;
    } catch (error) {
      const failure = job.caught(error);
      const text = failureText(failure, '电脑选择保存失败');
      await commits.submitSelectionFailure(device.selectionFailed(false, job.isCurrent), text);
      throw tellUser(text, { cause: failure });
    }
  };

  const choice = {
    /** Brings back the computer that this account has chosen earlier. A later call takes the place of an earlier one. */
    async restoreAccountDeviceChoice(before = nothingSaved, signal?: AbortSignal): Promise<void> {
      const own = startOwnerJob(core);
      if (own === null) {
        await commits.submitDiscovery(device.missingAccountEndpoints());
        return;
      }
      const { owner } = own;
      const restore = ++restores;
      const job = startJob(() => own.isCurrent() && restore === restores && signal?.aborted !== true, OWNER_CHANGED);
      try {
        requireCommitted(await commits.submitDiscovery(device.beginSelection(job.isCurrent)), OWNER_CHANGED);
        job.take(await choosing.get(owner)?.catch(() => undefined));
        let deviceId = job.take(await loadChoice(owner));
        if (deviceId === null) {
          deviceId = job.take(await computerOfOlderVersion(owner, before));
          if (deviceId !== null) job.take(await saveChoice(owner, deviceId));
        }
        const saved = savedFor(owner, before.config);
        const { pcBaseUrl, workspacePath } = saved.deviceId === deviceId ? saved : { pcBaseUrl: '', workspacePath: '' };
        const selection = device.restoreSelection({ deviceId: deviceId ?? '', pcBaseUrl }, job.isCurrent);
        requireCommitted(await commits.restoredChoice(selection, workspacePath), OWNER_CHANGED);
        showKept();
      } catch (error) {
        if (!job.isCurrent()) return;
        await commits.submitSelectionFailure(device.selectionFailed(true, job.isCurrent), failureText(error, '电脑选择读取失败'));
      }
    },

    /** Works with this computer from now on. Settles when it was tried to reach it. */
    async connectToDevice(deviceId: string): Promise<void> {
      const job = startOwnerJob(core);
      if (job === null) throw tellUser('请先登录 Orvo 账号');
      const { owner } = job;
      if (choosing.has(owner)) throw tellUser('正在保存电脑选择，请稍候');
      const work = choose(deviceId, job);
      choosing.set(owner, work);
      // Ends as soon as the choice is saved: a login waits for it, and must not wait for a computer that is slow to answer.
      const config = await work.finally(() => choosing.delete(owner));
      if (job.isCurrent()) await ask.recovery.connect(config);
    },

    /** The link service has taken back the phone's right to work with it. The next start asks anew. */
    async retireRevokedTransport(): Promise<void> {
      await commits.noChoice();
      core.deps.turnCredentials.forgetTurnCredentials();
    },

    async connectSelectedDevice(): Promise<void> {
      const { selectedDeviceId, deviceSelectionState } = read();
      if (selectedDeviceId !== null && deviceSelectionState === 'selected') await ask.recovery.connect(configFor(selectedDeviceId));
    },

    /** Reads the choice again, then the roster, and connects. */
    async retryDeviceSelection(): Promise<void> {
      const job = startOwnerJob(core);
      if (job === null) return;
      await choice.restoreAccountDeviceChoice();
      if (job.isCurrent()) await ask.roster.refreshAvailableDevices();
      if (job.isCurrent()) await choice.connectSelectedDevice();
    },
  };
  return choice;
}
