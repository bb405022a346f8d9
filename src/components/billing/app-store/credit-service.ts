import { tellUser } from '../../../../lib/coded-error';
import type { AccountClient } from '../../../features/control-plane/clients/account-client';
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

type Client = Pick<AccountClient, 'listRechargeProducts' | 'getPointBalance' | 'confirmAppleIap'>;

/** `token` answers the present one: a login may be renewed while its user pays. */
export function createCreditService(client: () => Client, baseUrl: string, token: () => string): CreditService {
  const signedIn = () => {
    if (baseUrl === '' || token() === '') throw tellUser(texts.signedOut);
    return client();
  };
  return {
    listProducts: async () => readProducts(await signedIn().listRechargeProducts(baseUrl, token())),
    loadBalance: async () => (await signedIn().getPointBalance(baseUrl, token())).balance,
    confirm: async (purchase) => signedIn().confirmAppleIap(baseUrl, token(), purchase),
  };
}
