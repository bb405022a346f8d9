// How pages ask the account service, also before anybody has signed in.
import { withoutEffectOffline, writeOrFind, type Find } from '../../../../lib/write-or-find';
import type { AccountClient } from '../clients/account-client';
import type { AccountWrite } from '../clients/writes';

export interface AccountDoor {
  /** That of the running generation, for what changes nothing. */
  accountClient(): Omit<AccountClient, AccountWrite>;
  /** Without an answer `find` looks whether it was done: see `lib/write-or-find.ts`. */
  changeAccount<Reply>(change: (client: AccountClient) => Promise<Reply>, find: Find<Reply>): Promise<Reply>;
}

export const createAccountDoor = (client: () => AccountClient, isOffline: () => boolean): AccountDoor => ({
  accountClient: client,
  changeAccount: (change, find) => writeOrFind({ write: () => withoutEffectOffline(isOffline(), () => change(client())), find }),
});
