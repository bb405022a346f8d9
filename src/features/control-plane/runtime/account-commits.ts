// What a login, a logout and the choice of a computer mean for the whole store: each is one change, and whatever worked for
// the account or the computer before stops within it.
import type { AccountCommits } from '../account/account-deps';
import type { DeviceCommits } from '../account/device-deps';
import type { RuntimeContext } from './context';
import { DEVICE_RESOURCES } from './state-identity';

const nothingAsked = {
  pendingPermissionsByConversation: {},
  pendingQuestionsByConversation: {},
  stopEpisodeBySessionId: {},
  stopRequestsBySessionId: {},
};

type Parts = Pick<RuntimeContext, 'domains' | 'submit' | 'resources' | 'authentication' | 'deps'>;

export function createAccountCommits({ domains, submit, resources, authentication, deps }: Parts): {
  readonly account: AccountCommits;
  readonly device: DeviceCommits;
} {
  const { account, device, workspace, connection, mobileSync, ui, interaction, conversations } = domains;

  const leaveComputer = () => {
    for (const name of DEVICE_RESOURCES) resources.capture(name);
  };
  const leaveAccount = () => {
    authentication.bump();
    deps.calls.refresh.forgetTokens();
    leaveComputer();
  };

  return {
    account: {
      acceptLogin: (tokens, user, config, guard) =>
        submit(
          [
            account.acceptSession(tokens, user, config, guard),
            device.clearBinding(true),
            workspace.clearBinding(),
            connection.loginReset(),
            ui.notice('account', null),
          ],
          leaveAccount,
        ),
      renewTokens: (tokens, guard) => submit([account.renewTokens(tokens, guard), connection.exposeToken()]),
      beginLogout: (guard) =>
        submit([connection.logoutReset(guard), mobileSync.publishStatus('idle'), ui.notice('account', null)], leaveAccount),
      completeLogout: (notice) =>
        submit(
          [
            account.clearSession(),
            device.clearBinding(false),
            workspace.clearBinding(),
            connection.logoutReset(),
            ui.notice('account', notice),
            interaction.update(() => nothingAsked),
            conversations.update(() => ({ conversations: [] })),
          ],
          // Whoever has read the saved login since the logout began must not bring it back.
          authentication.bump,
        ),
      refuseFirstLogin: (notice, guard) => submit([account.clearSession(guard), device.clearRoster(), ui.notice('account', notice)]),
      notice(text, guard, kind) {
        void submit([ui.notice('account', text, kind, guard)]);
      },
    },
    device: {
      discovery: (command, notice) => submit(notice === undefined ? [command] : [command, ui.notice('device', notice)]),
      restoredChoice: (command, workspacePath) =>
        submit([command, workspace.configureHint(workspacePath), connection.lifecycle('needs-setup')]),
      choice: (command, workspacePath) =>
        submit([command, workspace.configureHint(workspacePath), connection.deviceSelected(), ui.notice('device', null)], leaveComputer),
      failedChoice: (command, notice) => submit([command, ui.notice('device', notice)]),
    },
  };
}
