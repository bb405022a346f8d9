import { createAccountActions, type AccountActions } from '../../account/account-actions';
import { createDeviceChoice, type DeviceChoiceService } from '../../account/device-choice';
import type { DeviceDeps } from '../../account/device-deps';
import { createDeviceRoster, type DeviceRoster } from '../../account/device-roster';
import { createPhoneIdentity, type PhoneIdentity } from '../../account/phone-identity';
import { createAccountCommits } from '../account-commits';
import type { RuntimeContext } from '../context';
import type { RuntimeServices } from './wire-services';

export interface AccountServices {
  readonly actions: AccountActions['actions'] & DeviceRoster & Pick<DeviceChoiceService, 'connectToDevice' | 'retryDeviceSelection'>;
  readonly phone: PhoneIdentity;
  readonly clearStoredSession: AccountActions['clearStoredSession'];
  readonly restoreAccountDeviceChoice: DeviceChoiceService['restoreAccountDeviceChoice'];
}

/** Who is signed in, on which phone, and which computer they have chosen. */
export function wireAccount(context: RuntimeContext, services: RuntimeServices): AccountServices {
  const { deps, domains, read, active, log } = context;
  const { calls, storage, snapshots, platform } = deps;
  const { clock, random, device } = platform;
  const client = calls.account;
  const login = context.authentication.read;
  const commits = createAccountCommits(context);
  const devices: DeviceDeps = { device: domains.device, read, active, login, commits: commits.device };

  const phone = createPhoneIdentity({
    client,
    storage,
    device,
    clock,
    random,
    active,
    warnRegistration(error) {
      deps.warn('[Mobile-app v2 P0] 设备会话自注册失败（不阻塞登录，下次启动重试）', error);
    },
  });
  const roster = createDeviceRoster({
    ...devices,
    client,
    storage,
    clock,
    listDevices: calls.computers.listDevices,
    cacheWriteFailed() {
      log('probe', '设备列表缓存未保存，本次网络结果仍可用，可重试刷新', false);
    },
  });
  const choice = createDeviceChoice({ ...devices, snapshots, roster, connect: (config) => services.connection.actions.connect(config) });
  const accounts = createAccountActions({
    client,
    storage,
    normalizeConfig: context.normalizeConfig,
    read,
    active,
    login,
    phone,
    devices: { ...roster, ...choice },
    commits: commits.account,
    warnRecoverableRefresh(error) {
      deps.warn('[Mobile-app v2 P13-T5] token 刷新失败（可恢复，保留登录态）', error);
    },
  });

  context.resources.provide('read', () => calls.readEpochs.rotate().release);
  context.onStart('token-refresh', () =>
    calls.refresh.registerTokenRefreshHandler(
      () => (context.recoveryAllowed() ? accounts.refreshToken() : Promise.resolve(null)),
      accounts.isOfThisLogin,
    ),
  );

  /** A change of the account ends the reading of saved data. Whoever makes one before all is there begins it anew. */
  const thenHydrate =
    <Args extends readonly unknown[]>(action: (...args: Args) => Promise<void>) =>
    async (...args: Args): Promise<void> => {
      try {
        await action(...args);
      } finally {
        if (active() && !read().hydrated) await services.hydration.actions.hydrate(true);
      }
    };

  const { loginToAccount, loginToAccountByCode, loginWithQrExchange, logoutAccount, sendAccountLoginCode } = accounts.actions;
  const { connectToDevice, retryDeviceSelection, restoreAccountDeviceChoice } = choice;
  return {
    actions: {
      loginToAccount: thenHydrate(loginToAccount),
      loginToAccountByCode: thenHydrate(loginToAccountByCode),
      loginWithQrExchange: thenHydrate(loginWithQrExchange),
      logoutAccount: thenHydrate(logoutAccount),
      sendAccountLoginCode,
      ...roster,
      connectToDevice,
      retryDeviceSelection,
    },
    phone,
    clearStoredSession: accounts.clearStoredSession,
    restoreAccountDeviceChoice,
  };
}
