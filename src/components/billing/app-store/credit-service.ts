import { requireAnswer } from '../../../../lib/write-or-find';
import type { AccountCalls } from '../../../features/control-plane/account/account-calls';
import type { IapPurchase } from '../../../platform/purchases/port';
import { readProducts, type RechargeProduct } from '../payment-order';

/** What one account is asked for while credits are bought. */
export interface CreditService {
  listProducts(): Promise<readonly RechargeProduct[]>;
  /** In credits. */
  loadBalance(): Promise<number>;
  confirm(purchase: Pick<IapPurchase, 'productId' | 'transactionId' | 'jws'>): Promise<unknown>;
}

export const createCreditService = ({ ask, write }: AccountCalls): CreditService => ({
  listProducts: async () => readProducts(await ask((calls) => calls.listRechargeProducts())),
  loadBalance: async () => (await ask((calls) => calls.getPointBalance())).balance,
  confirm: (purchase) => write(async (calls) => requireAnswer(await calls.confirmAppleIap(purchase)), undefined),
});
