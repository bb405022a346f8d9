import { tellUser } from '../../../../lib/coded-error';
import { requireAnswer } from '../../../../lib/write-or-find';
import type { AccountDoor } from '../../../features/control-plane/account/account-door';
import type { IapPurchase } from '../../../platform/purchases/port';
import { readProducts, type RechargeProduct } from '../payment-order';
import { rechargeTexts as texts } from '../texts';

/** What one account is asked for while credits are bought. */
export interface CreditService {
  listProducts(): Promise<readonly RechargeProduct[]>;
  /** In credits. */
  loadBalance(): Promise<number>;
  confirm(purchase: Pick<IapPurchase, 'productId' | 'transactionId' | 'jws'>): Promise<unknown>;
}

/** `token` answers the present one: a login may be renewed while its user pays. */
export function createCreditService({ accountClient, changeAccount }: AccountDoor, baseUrl: string, token: () => string): CreditService {
  const signedIn = () => {
    if (baseUrl === '' || token() === '') throw tellUser(texts.signedOut);
    return accountClient();
  };
  return {
    listProducts: async () => readProducts(await signedIn().listRechargeProducts(baseUrl, token())),
    loadBalance: async () => (await signedIn().getPointBalance(baseUrl, token())).balance,
    async confirm(purchase) {
      signedIn();
      return changeAccount(async (client) => requireAnswer(await client.confirmAppleIap(baseUrl, token(), purchase)), undefined);
    },
  };
}
