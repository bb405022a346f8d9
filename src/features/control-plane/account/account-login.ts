// Signing in by password, by text message and by a scanned code. Of several logins under way the last one counts.
//
//   tokens ─> profile ─> saved ─> in the store ─> the computer that this account has chosen ─> roster ─> connection
//                          └─ until the store has it, a failure puts back what was saved
import { wait } from '../../../../lib/clock';
import { isAbort } from '../../../../lib/coded-error';
import type { Job } from '../../../../lib/job';
import { fieldsOf, numberOr } from '../../../../lib/json';
import type { SerialQueue } from '../../../../lib/serial-queue';
import { requireCommitted } from '../../../../lib/transition';
import type { AccountTokens } from '../clients/model/account-replies';
import { failureText } from '../core/failure-text';
import { retryPause } from '../core/retry-pause';
import type { RuntimeConfig, RuntimeConfigTexts } from '../core/runtime-config';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createAccountCommits } from './account-commits';
import type { AccountUser } from './model/account-user';

/** Fields of the configuration that differ for one call. */
export type ConfigOverrides = Partial<RuntimeConfigTexts>;

export const SUPERSEDED = 'account_login_superseded';
const PROFILE_MS = 20_000;

export const NO_ACCOUNT_SERVICE = '当前环境的 Orvo 账号服务地址未配置';

/** The computer is chosen for each account on its own, so a saved login names none. */
export const withoutComputer = <Config extends RuntimeConfig>(config: Config) => ({
  ...config,
  deviceId: '',
  pcBaseUrl: '',
  workspacePath: '',
});

/** `begin` makes this login the one that counts. */
export function createAccountLogin(core: Core, ask: Ask<'phone' | 'roster' | 'choice'>, writes: SerialQueue, begin: () => Job) {
  const { clock, normalizeConfig, read, active } = core;
  const { storage } = core.deps;
  const { account: client } = core.calls;
  const commits = createAccountCommits(core);

  /** The saved login follows the store. */
  const saveWhoIsSignedIn = async () => {
    const { accountUser, accountAccessToken, accountRefreshToken, runtimeConfig } = read();
    if (accountUser === null || accountAccessToken === null || accountRefreshToken === null) {
      await storage.clearAccountSession();
      return;
    }
    const tokens = { accessToken: accountAccessToken, refreshToken: accountRefreshToken };
    await storage.saveAccountSession(commits.savedLogin(tokens, accountUser, runtimeConfig.environment));
    await storage.saveRuntimeConfig(runtimeConfig);
  };

  /** The code that has led to the tokens does not work a second time. So this question is repeated for as long as there is time. */
  const loadUser = async (accountBaseUrl: string, token: string, job: Job): Promise<AccountUser> => {
    const until = clock.monotonic() + PROFILE_MS;
    for (let failures = 1; ; failures++) {
      try {
        return job.take(await client.getProfile(accountBaseUrl, token, { timeoutMs: until - clock.monotonic() }));
      } catch (error) {
        const { status, code } = fieldsOf(job.caught(error));
        const isAnswered = code !== 'account_transport_unavailable' && numberOr(status, 0) < 500;
        if (isAnswered || clock.monotonic() + retryPause(failures) >= until) throw error;
      }
      await wait(clock, retryPause(failures));
    }
  };

  const completeAccountLogin = async (config: RuntimeConfig, tokens: AccountTokens, user: AccountUser, job: Job) => {
    await writes.run(async () => {
      // Only the choice of an older version depends on it, so a login does not fail for it.
      const [account, before] = job.take(
        await Promise.all([storage.loadAccountSession(), storage.loadRuntimeConfig()]).catch(() => [null, null] as const),
      );
      try {
        job.take(await storage.saveRuntimeConfig(withoutComputer(config)));
        job.take(await storage.clearLeaver());
        job.take(await storage.saveAccountSession(commits.savedLogin(tokens, user, config.environment)));
        requireCommitted(await commits.submitLogin(tokens, user, config, job.isCurrent), SUPERSEDED);
      } catch (error) {
        await saveWhoIsSignedIn().catch(() => undefined);
        throw error;
      }
      job.take(await ask.choice.restoreAccountDeviceChoice({ config: before, account }));
    });
    void ask.phone.registerCurrentDeviceSession(config.accountBaseUrl, tokens.accessToken, user.id);
    job.take(await ask.roster.refreshAvailableDevices());
    await ask.choice.connectSelectedDevice();
  };

  const refuse = async (job: Job, error: unknown, fallback: string) => {
    const { accountUser, accountAccessToken } = read();
    if (accountUser !== null && accountAccessToken !== null) {
      commits.notice(failureText(error, '登录失败，请重试'), job.isCurrent);
      return;
    }
    await writes.run(async () => {
      if (job.isCurrent()) await storage.clearAccountSession().catch(() => undefined);
      await commits.submitLoginFailure(failureText(error, fallback), job.isCurrent);
    });
  };

  /** Never rejects: how it went is in the store, and a failure among its notices. */
  const login = async (failed: string, obtain: (accountBaseUrl: string) => Promise<AccountTokens>, overrides: ConfigOverrides = {}) => {
    if (!active()) return;
    const job = begin();
    commits.notice(null, job.isCurrent);
    try {
      const config = normalizeConfig({ ...read().runtimeConfig, ...overrides });
      if (config.accountBaseUrl === '') {
        commits.notice(NO_ACCOUNT_SERVICE, job.isCurrent);
        return;
      }
      const tokens = job.take(await obtain(config.accountBaseUrl));
      commits.noteLife(tokens);
      const user = await loadUser(config.accountBaseUrl, tokens.accessToken, job);
      await completeAccountLogin(config, tokens, user, job);
    } catch (error) {
      // Without a network or in the background all reads are cancelled. That is only told when the user is not signed in by then.
      if (job.isCurrent() && (!isAbort(error) || read().accountUser === null)) await refuse(job, error, failed);
    }
  };

  /** Without it the service makes no difference between this phone and others. */
  const phoneId = async () => {
    const id = await ask.phone.ensureDeviceSessionId().catch(() => '');
    return id.trim() || undefined;
  };

  return {
    loginToAccount: (number: string, password: string, overrides?: ConfigOverrides) =>
      login('Orvo 账号登录失败', async (baseUrl) => client.loginByPassword(baseUrl, number.trim(), password, await phoneId()), overrides),
    loginToAccountByCode: (number: string, code: string, overrides?: ConfigOverrides) =>
      login('验证码登录失败', async (baseUrl) => client.loginByCode(baseUrl, number.trim(), code.trim(), await phoneId()), overrides),
    /** With the tokens that a scanned code was exchanged for. */
    loginWithQrExchange: (tokens: AccountTokens) => login('扫码登录失败', () => Promise.resolve(tokens)),
  };
}
