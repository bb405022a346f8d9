// Everything that the app asks of the account service. It remembers nothing: each method takes the service's address, and the
// token of the signed-in user where one is needed.
import { createAskAccount } from './account-calls/account-caller';
import { cardCalls } from './account-calls/cards';
import { creditCalls } from './account-calls/credits';
import { groupCalls } from './account-calls/groups';
import { peopleCalls } from './account-calls/people';
import { signInCalls } from './account-calls/sign-in';
import type { AccountRequest } from './account-requests';
import { createFriendCommand } from './friend-command';

export function createAccountClient(request: AccountRequest) {
  const ask = createAskAccount(request);
  return {
    ...signInCalls(ask),
    ...creditCalls(ask),
    ...peopleCalls(ask),
    ...cardCalls(ask),
    ...groupCalls(ask),
    friendCommand: createFriendCommand(request),
  };
}
export type AccountClient = ReturnType<typeof createAccountClient>;

/** What can be asked without a login: these methods take no token. */
export type OpenToAll =
  | 'sendLoginCode'
  | 'sendResetPasswordCode'
  | 'sendDeactivateCode'
  | 'resetPassword'
  | 'loginByPassword'
  | 'loginByCode'
  | 'refreshSession'
  | 'scanQrTicket'
  | 'confirmQrTicket'
  | 'exchangeQrTicket'
  | 'resolveInviteLink';
