// Who is signed in. A new login or logout takes the place of the one under way, whose remaining steps are dropped.
import { startJob } from '../../../../lib/job';
import { createSerialQueue } from '../../../../lib/serial-queue';
import { failureText } from '../core/failure-text';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createAccountCommits } from './account-commits';
import { createAccountLogin, NO_ACCOUNT_SERVICE, SUPERSEDED, withoutComputer, type ConfigOverrides } from './account-login';
import { createAccountRefresh } from './account-refresh';

const LOGIN_EXPIRED = 'Orvo 账号登录已失效，请重新登录';

export function createAccountActions(core: Core, ask: Ask<'phone' | 'roster' | 'choice'>) {
  const { calls, normalizeConfig, read, active, authentication } = core;
  const { storage, shelf } = core.deps;
  const commits = createAccountCommits(core);
  /** Everything that writes the saved login goes through it, one piece of work after another. */
  const writes = createSerialQueue();
  let latest = 0;

  const isLatest = (attempt: number) => () => active() && attempt === latest;
  const begin = () => startJob(isLatest(++latest), SUPERSEDED);

  const forgetCopies = async (scope: string) => {
    await storage.forgetCopies(scope);
    await shelf.forget();
  };
  /** The saved login goes last: until then nothing has changed for the next start. */
  const forget = async (expired: boolean) => {
    const { accountUser, runtimeConfig } = read();
    await storage.saveRuntimeConfig(withoutComputer(normalizeConfig(runtimeConfig)));
    // Users whose login has expired will be back. One who signs out may give the phone to somebody else.
    if (!expired) {
      const leaver = `${runtimeConfig.environment}.${accountUser?.id}`;
      await storage.saveLeaver(leaver);
      await forgetCopies(leaver);
    }
    await storage.clearAccountSession();
  };

  const logoutAccount = async (expired = false): Promise<void> => {
    if (!active()) return;
    const { status } = await commits.invalidateForLogout(begin().isCurrent);
    if (status !== 'committed') return;
    try {
      // A login that comes meanwhile waits its turn: half a logout would leave a user whom the next start does not know.
      await writes.run(async () => {
        if (!active()) return;
        await forget(expired).catch((error: unknown) => {
          // A login that has expired is over, whatever storage says: the next start is refused with it once more.
          if (!expired) throw error;
        });
        await commits.submitLogout(expired ? LOGIN_EXPIRED : null);
      });
    } catch (error) {
      // The user is still signed in, so what the logout has stopped goes on.
      ask.choice.retryDeviceSelection().catch(() => undefined);
      throw error;
    }
  };

  const { refreshToken, isOfThisLogin } = createAccountRefresh(core, ask, writes, () => logoutAccount(true));

  core.onStart('token-refresh', () =>
    calls.refresh.registerTokenRefreshHandler(() => (core.recoveryAllowed() ? refreshToken() : Promise.resolve(null)), isOfThisLogin),
  );

  const login = createAccountLogin(core, ask, writes, begin);
  return {
    /** For a saved login that cannot be used here. */
    clearStoredSessionForHydration: (isCurrent: () => boolean): Promise<void> =>
      writes.run(async () => {
        if (active() && isCurrent()) await storage.clearAccountSession();
      }),
    ...login,
    logoutAccount,
    /** Once more at a start without a login: another page of the app may have saved something until it heard that its user had left. */
    forgetLeaver: (): Promise<void> =>
      writes.run(async () => {
        const leaver = await storage.loadLeaver();
        if (active() && read().accountUser === null && leaver !== null) await forgetCopies(leaver);
      }),
    /** Never rejects: whether the code is on its way is among the notices. */
    async sendAccountLoginCode(number: string, overrides: ConfigOverrides = {}): Promise<void> {
      if (!active()) return;
      const began = authentication.read();
      const isLatestAttempt = isLatest(latest);
      const isCurrent = () => isLatestAttempt() && authentication.read() === began;
      commits.notice(null, isCurrent);
      try {
        const { accountBaseUrl } = normalizeConfig({ ...read().runtimeConfig, ...overrides });
        if (accountBaseUrl === '') {
          commits.notice(NO_ACCOUNT_SERVICE, isCurrent);
          return;
        }
        await calls.account.sendLoginCode(accountBaseUrl, number.trim());
        commits.notice('验证码已发送，请查看短信或本地日志', isCurrent, 'info');
      } catch (error) {
        commits.notice(failureText(error, '发送验证码失败'), isCurrent);
      }
    },
  };
}
