// The user's credits: what is left, where they went, and buying more.
import { fieldsOf, listOf, textOr, type Optional } from '../../../../../lib/json';
import { walletBalanceToCredits } from '../model/credits';
import { fields, WORKS_ONCE, type AskAccount } from './account-caller';

type StatementPage = Optional<{ serviceId: string; appId: string; limit: number; cursor: string }>;

const LARGEST_PAGE = 100;

export const creditCalls = (ask: AskAccount) => ({
  getPointBalance: async (baseUrl: string, token: string) => ({
    balance: walletBalanceToCredits(fieldsOf(await ask(baseUrl, 'getPointBalance', {}, undefined, { token }))),
  }),
  async getBillingStatement(baseUrl: string, token: string, { serviceId, appId, limit = 0, cursor }: StatementPage = {}) {
    const page = { service_id: serviceId, app_id: appId, limit: limit > 0 ? Math.min(LARGEST_PAGE, limit) : undefined, cursor };
    const { items, has_more, next_cursor } = fieldsOf(await ask(baseUrl, 'getBillingStatement', page, undefined, { token }));
    return { items: listOf(items), has_more: has_more === true, next_cursor: textOr(next_cursor, '') };
  },
  listRechargeProducts: async (baseUrl: string, token: string) =>
    listOf(fieldsOf(await ask(baseUrl, 'getRechargeProducts', {}, undefined, { token }))['data']),
  createPaymentOrder: (baseUrl: string, token: string, productId: string, channel: string) =>
    fields(ask(baseUrl, 'createPaymentOrder', {}, { productId, channel }, { ...WORKS_ONCE, token })),
  getPaymentOrder: (baseUrl: string, token: string, id: string) => fields(ask(baseUrl, 'getPaymentOrder', { id }, undefined, { token })),
  confirmAppleIap: async (
    baseUrl: string,
    token: string,
    { productId, transactionId, jws }: { readonly productId: string; readonly transactionId: string; readonly jws: string },
  ) => fieldsOf(await ask(baseUrl, 'confirmAppleIap', {}, { productId, transactionId, jws }, { ...WORKS_ONCE, token }))['data'] ?? null,
});
