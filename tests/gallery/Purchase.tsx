/*
 * Plays a purchase from the choice of a pack to its credit, without a real shop. The panel asks
 * `account` for packs and balance and buys through the store from `createStore`. That store
 * reports a signed transaction a moment later, which the account is then asked to confirm.
 */
import { IapRechargePanel } from '../../src/components/billing/app-store/IapRechargePanel';
import { createMemoryPurchaseStore } from '../../src/platform/purchases/memory';
import { SampleCore } from '../screens/sample-core';
import { createSampleStore } from '../screens/sample-store';

const nothing = () => undefined;

/**
 * The product id is derived: `try` becomes `orvo.try`, the one product that the memory store
 * offers.
 */
const pack = (id: string, name: string, totalPoints: number, bonusPoints: number, price: string) => ({
  id,
  name,
  totalPoints,
  bonusPoints,
  price,
  enabled: true,
  appleProductId: `orvo.${id}`,
});
const packs = [
  pack('try', '尝鲜包', 100, 0, '¥10.00'),
  pack('common', '常用包', 315, 15, '¥30.00'),
  pack('large', '畅用包', 1080, 80, '¥98.00'),
];

/**
 * Counts for the whole module, so opening the panel again does not bring the failure back.
 */
let confirmations = 0;
/** The first purchase cannot be credited at once. */
const account = {
  listRechargeProducts: () => Promise.resolve(packs),
  getPointBalance: () => Promise.resolve({ balance: 1284.6 }),
  // The count is compared before it grows: the first call sees 0 and is rejected, the second sees
  // 1 and returns order `IAP-2000000712`.
  confirmAppleIap: ({ transactionId }: { readonly transactionId: string }) =>
    confirmations++ === 0
      ? Promise.reject(new Error('网络不可用'))
      : Promise.resolve({ status: 'credited', orderId: `IAP-${transactionId}`, points: 100, applied: true }),
};

const signedIn = createSampleStore({ accountAccessToken: 'token' }, account);

function createStore() {
  const { store, update } = createMemoryPurchaseStore([{ id: 'orvo.try', displayPrice: '¥12.00' }]);
  return {
    ...store,
    // Stands after the spread, or the store's own method would win. The transaction follows 800 ms
    // after the request has settled, not together with it.
    async requestPurchase(productId: string) {
      await store.requestPurchase(productId);
      setTimeout(() => {
        update({ productId, transactionId: '2000000712', jws: 'signed', pending: false, raw: null });
      }, 800);
    },
  };
}

export function Purchase() {
  return (
    <SampleCore store={signedIn}>
      <IapRechargePanel createStore={createStore} onBack={nothing} />
    </SampleCore>
  );
}
