// How a login, a logout and the choice of a computer change the store. Each is one change, which also stops all work for the
// account or the computer before.
import { present } from '../../../../lib/json';
import type { Command } from '../../../../lib/transition';
import type { AccountTokens } from '../clients/model/account-replies';
import type { RuntimeConfig } from '../core/runtime-config';
import type { Notice } from '../core/state';
import type { Guard } from '../core/state-domain';
import type { Core } from '../runtime/core';
import type { AccountSession } from '../storage/account-records';
import type { AccountUser } from './model/account-user';

export function createAccountCommits({ domains, submit, authentication, calls }: Core) {
  const { account, device, workspace, connection, mobileSync, ui, interaction, conversations } = domains;

  const anotherLogin = {
    givesUp: 'login',
    within() {
      authentication.bump();
      calls.refresh.forgetTokens();
    },
  } as const;
  return {
    /** To be told of every token as it comes. */
    noteLife({ accessToken, expiresIn }: AccountTokens) {
      calls.admissions.lasts(accessToken, (expiresIn || Infinity) * 1000);
    },
    /** What is kept of a login. At the next start nothing else says how long its token is good. */
    savedLogin: (
      { accessToken, refreshToken }: Pick<AccountTokens, 'accessToken' | 'refreshToken'>,
      user: AccountUser,
      environment: string,
    ): AccountSession => ({
      accessToken,
      refreshToken,
      user,
      environment,
      ...present({ endsAt: calls.admissions.endOf(accessToken) }),
    }),
    submitLogin: (tokens: AccountTokens, user: AccountUser, config: RuntimeConfig, guard: Guard) =>
      submit(
        [
          account.acceptSession(tokens, user, config, guard),
          device.clearBinding(true),
          workspace.clearBinding(),
          connection.loginReset(),
          ui.notice('account', null),
        ],
        anotherLogin,
      ),
    submitRefresh: (tokens: AccountTokens, guard: Guard) => submit([account.renewTokens(tokens, guard), connection.exposeToken()]),
    /** Before the saved login is removed: all work for the account stops. */
    invalidateForLogout: (guard: Guard) =>
      submit([connection.logoutReset(guard), mobileSync.publishStatus('idle'), ui.notice('account', null)], anotherLogin),
    /** `notice`: why, when the user did not ask for it. */
    submitLogout: (notice: string | null) =>
      submit(
        [
          account.clearSession(),
          device.clearBinding(false),
          workspace.clearBinding(),
          connection.logoutReset(),
          ui.notice('account', notice),
          interaction.clear(),
          conversations.update(() => ({ conversations: [] })),
        ],
        // Whoever has read the saved login since the logout began must not bring it back.
        { within: authentication.bump },
      ),
    submitLoginFailure: (notice: string, guard: Guard) =>
      submit([account.clearSession(guard), device.clearRoster(), ui.notice('account', notice)]),
    notice(text: string | null, guard: Guard, kind?: Notice['kind']) {
      void submit([ui.notice('account', text, kind, guard)]);
    },
  };
}

export function createDeviceCommits({ domains, submit }: Core) {
  const { device, workspace, connection, mobileSync, ui } = domains;
  return {
    /** With `notice` the app tells it too; null takes away what was told. */
    submitDiscovery: (command: Command, notice?: string | null) =>
      submit(notice === undefined ? [command] : [command, ui.notice('device', notice)]),
    /** The choice of an earlier run is back; nothing of it works yet. */
    restoredChoice: (command: Command, workspacePath: string) =>
      submit([command, workspace.configureHint(workspacePath), connection.lifecycle('needs-setup')]),
    /** The user has chosen: everything that works with the computer before stops. */
    choice: (command: Command, workspacePath: string) =>
      submit([command, workspace.configureHint(workspacePath), connection.deviceSelected(), ui.notice('device', null)], {
        givesUp: 'computer',
      }),
    /** Everything that works with the computer stops, and the user may choose one anew. */
    noChoice: () =>
      submit(
        [
          device.restoreSelection({ deviceId: '', pcBaseUrl: '' }),
          workspace.clearBinding(),
          connection.loginReset(),
          mobileSync.publishStatus('idle'),
        ],
        { givesUp: 'computer' },
      ),
    submitSelectionFailure: (command: Command, notice: string) => submit([command, ui.notice('device', notice)]),
  };
}
