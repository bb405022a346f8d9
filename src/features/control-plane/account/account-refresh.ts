// Renews the account's tokens when a call finds them expired. Only the service's own word that the login is over ends it.
import { startJob } from '../../../../lib/job';
import type { SerialQueue } from '../../../../lib/serial-queue';
import { OrvoRequestError } from '../clients/model/request-errors';
import { getPcHostLabel } from '../core/config-labels';
import { deviceChoiceOwner } from '../core/owner-keys';
import { identityOf } from '../core/snapshot-owner';
import type { RuntimeData } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createAccountCommits } from './account-commits';
import type { AccountUser } from './model/account-user';

const SIGNED_OUT = Symbol('signed out');
const LOGIN_IS_OVER: readonly unknown[] = ['invalid_grant', 'device_session_invalid', 'cloud_jwt_expired'];

/** Stands in for a user whom the phone does not know yet. */
const fallbackProfile = (id: string, host: string): AccountUser => ({ id, name: `Orvo · ${host}`, email: `已连接到 ${host}` });

export function createAccountRefresh(core: Core, ask: Ask<'phone'>, writes: SerialQueue, endLogin: () => Promise<void>) {
  const { read, active } = core;
  const { storage, warn } = core.deps;
  const { account: client } = core.calls;
  const { read: login } = core.authentication;
  const commits = createAccountCommits(core);
  /** The tokens that the present login has used up, so that calls that still hold one go on with the new one. */
  let usedUp: { readonly login: number; readonly tokens: Set<string> } | undefined;

  const ownerOf = (state: RuntimeData) => {
    const { accountBaseUrl, environment } = state.runtimeConfig;
    return JSON.stringify([state.accountRefreshToken, accountBaseUrl, environment, deviceChoiceOwner(identityOf(state))]);
  };

  /** The login goes on with what there is. */
  const warnRecoverableRefresh = (error: unknown) => {
    warn('token 刷新失败（可恢复，保留登录态）', error);
  };

  const noteUsedUp = (token: string) => {
    if (usedUp?.login !== login()) usedUp = { login: login(), tokens: new Set() };
    usedUp.tokens.add(token);
  };

  const isUsedUp = (token: string) => usedUp?.login === login() && usedUp.tokens.has(token);

  return {
    /** Answers the new access token, or null when there is none to be had. Never rejects. */
    async refreshToken(): Promise<string | null> {
      const { accountAccessToken, accountRefreshToken, runtimeConfig, accountUser } = read();
      if (!active() || !accountRefreshToken || runtimeConfig.accountBaseUrl === '') return null;
      const [began, owner] = [login(), ownerOf(read())];
      const job = startJob(() => active() && login() === began && ownerOf(read()) === owner, 'account_refresh_superseded');
      /** Pages of the app take turns: a refresh token works only once, and another page may have saved a newer one. */
      const refresh = async () => {
        const deviceId = job.take(await ask.phone.ensureDeviceSessionId());
        const saved = job.take(await storage.loadAccountSession().catch(() => null));
        const isNewest = saved?.user?.id === accountUser?.id && !isUsedUp(saved?.accessToken ?? '');
        const latest = (isNewest && saved?.refreshToken) || accountRefreshToken;
        const tokens = job.take(await client.refreshSession(runtimeConfig.accountBaseUrl, latest, deviceId));
        commits.noteLife(tokens);
        const { accessToken, refreshToken } = tokens;
        const user = accountUser ?? fallbackProfile(tokens.userID, getPcHostLabel(runtimeConfig.pcBaseUrl));
        const save = () => storage.saveAccountSession(commits.savedLogin(tokens, user, runtimeConfig.environment));
        /** The service may have retired the old tokens: the new ones count even when they cannot be saved at once. */
        const saveLater = (error: unknown) => {
          warnRecoverableRefresh(error);
          writes
            .run(async () => {
              if (active() && read().accountRefreshToken === refreshToken) await save();
            })
            .catch(warnRecoverableRefresh);
        };
        const renewed = await writes.run(async () => {
          if (!job.isCurrent()) return null;
          // Another page of the app has signed out: saved here, the login would come back.
          if ((await storage.loadAccountSession().catch(() => undefined)) === null) return SIGNED_OUT;
          await save().catch(saveLater);
          if (accountAccessToken !== null) noteUsedUp(accountAccessToken);
          const { status } = await commits.submitRefresh(tokens, job.isCurrent);
          return status === 'committed' ? accessToken : null;
        });
        if (renewed !== SIGNED_OUT) return renewed;
        await endLogin();
        return null;
      };
      try {
        return await storage.takeAccountTurn(refresh);
      } catch (error) {
        if (!job.isCurrent()) return null;
        if (error instanceof OrvoRequestError && LOGIN_IS_OVER.includes(error.code)) await endLogin().catch(warnRecoverableRefresh);
        else warnRecoverableRefresh(error);
        return null;
      }
    },
    /** Whether a token was given to the login that is signed in now. */
    isOfThisLogin: (token: string) => token === read().accountAccessToken || isUsedUp(token),
  };
}
