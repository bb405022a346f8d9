// Asks which computers the account has and which of them can be reached, and shows what is known when nobody answers.
import { isAbort } from '../../../../lib/coded-error';
import { createSingleFlight } from '../../../../lib/single-flight';
import { OrvoRequestError } from '../clients/model/request-errors';
import { failureText } from '../core/failure-text';
import { knownDevicesKey } from '../core/owner-keys';
import type { RuntimeConfig } from '../core/runtime-config';
import { identityOf } from '../core/snapshot-owner';
import type { DeviceData } from '../core/state';
import type { Core } from '../runtime/core';
import { createDeviceCommits } from './account-commits';
import { isComputerDevice, markDeviceOffline, sortDevicesForDisplay, type Computer } from './model/computer';
import { buildDeviceRefreshMessage, mapAccountDeviceSession, mergeDeviceRoster } from './model/device-roster';
import { pcEntryMeter } from './model/pc-entry-meter';
import { startOwnerJob, type OwnerJob } from './owner-job';

type Answer = { readonly computers: readonly Computer[] } | { readonly failure: unknown };

async function ask(list: Promise<readonly (Computer | null)[]>): Promise<Answer> {
  try {
    return { computers: (await list).filter((computer) => computer !== null).filter(isComputerDevice) };
  } catch (failure) {
    return { failure };
  }
}

const isRefused = (answer: Answer) =>
  'failure' in answer && answer.failure instanceof OrvoRequestError && [401, 403].includes(answer.failure.status);

export function createDeviceRoster(core: Core) {
  const { calls, read, active, authentication, log, subscribe } = core;
  const { device } = core.domains;
  const { storage, platform, cloudChat } = core.deps;
  const commits = createDeviceCommits(core);
  const flights = createSingleFlight<string>();

  const listSignedIn = async ({ accountBaseUrl }: RuntimeConfig, token: string) =>
    (await calls.account.listDeviceSessions(accountBaseUrl, token)).map((session) =>
      mapAccountDeviceSession(session, platform.clock.wall()),
    );

  const refresh = async (job: OwnerJob, token: string): Promise<void> => {
    const state = read();
    const { runtimeConfig: config, availableDevices: shown } = state;
    const end = async (
      roster: readonly Computer[],
      state: DeviceData['deviceRefreshState'],
      message: string | null,
      notice?: string | null,
    ) => {
      await commits.submitDiscovery(device.discovered(roster, state, message, job.isCurrent), notice);
    };

    await commits.submitDiscovery(device.beginDiscovery(job.isCurrent));
    const key = knownDevicesKey(identityOf(state));
    const before = (shown.length > 0 ? shown : job.take(await storage.loadKnownDevices(key))).filter(isComputerDevice);
    pcEntryMeter.hit('discovery');
    const [signedIn, reachable] = job.take(
      await Promise.all([ask(listSignedIn(config, token)), ask(calls.computer.listDevices(config, token))]),
    );
    if (isRefused(signedIn) || isRefused(reachable)) return end(before, 'error', '暂时无法刷新设备列表，请稍后重试');

    const known = 'computers' in signedIn ? signedIn.computers : before;
    if ('failure' in reachable) {
      // Choosing a computer cancels all reads. The list stays as it is; the user is told only when there is nothing to choose from.
      const { availableDevices: now, selectedDeviceId } = read();
      if (isAbort(reachable.failure) && (now.length > 0 || selectedDeviceId !== null)) return end(now, 'idle', null);
      const offline = sortDevicesForDisplay((known.length > 0 ? known : before).map(markDeviceOffline));
      return end(offline, 'error', '暂时无法确认电脑是否在线', failureText(reachable.failure, '获取设备列表失败'));
    }

    const roster = mergeDeviceRoster(known, reachable.computers);
    const failure = job.take(
      await storage.saveKnownDevices(key, roster).then(
        () => '',
        () => '；设备列表缓存未保存，可重试刷新',
      ),
    );
    if (failure !== '') log('probe', '设备列表缓存未保存，本次网络结果仍可用，可重试刷新', false);
    return end(roster, 'success', buildDeviceRefreshMessage(roster) + failure, null);
  };

  // On a slow line the list is given up before the login is renewed that it needs.
  subscribe(({ accountAccessToken: token, deviceRefreshState }, before) => {
    const isRenewed = token !== null && before.accountAccessToken !== null && token !== before.accountAccessToken;
    if (isRenewed && deviceRefreshState === 'error') roster.refreshAvailableDevices().catch(() => undefined);
  });

  const roster = {
    /** Those who ask at the same time share one look. Services that fail are told in the list, not to the caller. */
    async refreshAvailableDevices(): Promise<void> {
      const { accountAccessToken: token, runtimeConfig, selectedDeviceId } = read();
      if (!active()) return;
      // Whoever talks to the cloud needs no computer.
      if (cloudChat !== null && runtimeConfig.environment === 'test' && selectedDeviceId === null) return;
      const job = startOwnerJob(core);
      if (!token || runtimeConfig.serverBaseUrl === '') await commits.submitDiscovery(device.idleDiscovery());
      else if (job !== null) {
        await flights.join(`${authentication.read()}.${device.accountChanges()}`, async () => {
          try {
            await refresh(job, token);
          } catch (error) {
            if (job.isCurrent()) throw error;
          }
        });
      }
    },
  };
  return roster;
}
