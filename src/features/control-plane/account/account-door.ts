// How pages change something at the account service before anybody has signed in. Without an answer nobody can look whether it was done.
import { withoutEffectOffline, writeOrFind } from '../../../../lib/write-or-find';
import type { AccountClient, OpenToAll } from '../clients/account-client';

export type OpenClient = Pick<AccountClient, OpenToAll>;

export interface AccountDoor {
  changeAccount<Reply>(change: (client: OpenClient) => Promise<Reply>): Promise<Reply>;
}

export const createAccountDoor = (client: () => OpenClient, isOffline: () => boolean): AccountDoor => ({
  changeAccount: (change) => writeOrFind({ write: () => withoutEffectOffline(isOffline(), () => change(client())), find: undefined }),
});
