import type * as ExpoIap from 'expo-iap';
import { expect, it } from 'vitest';
import { createAppStore } from './create-app-store';
import type { IapPurchase, IapPurchaseError } from './port';

/** A phone with purchases that were never finished, whose store refuses the next one when told so. */
function createPhone(unfinished: readonly object[] = []) {
  const calls: string[] = [];
  const note = (call: string) => async () => {
    calls.push(call);
    await Promise.resolve();
  };
  const silent = () => ({ remove: () => undefined });
  const phone = { calls, refusal: null as string | null };
  const iap = {
    ErrorCode: { DeferredPayment: 'deferred-payment', Pending: 'pending' },
    isUserCancelledError: ({ code }: { readonly code: string }) => code === 'user-cancelled',
    initConnection: note('connect'),
    endConnection: note('disconnect'),
    getPendingTransactionsIOS: () => Promise.resolve(unfinished),
    requestPurchase: () => Promise.reject(Object.assign(new Error('refused'), { code: phone.refusal })),
    purchaseUpdatedListener: silent,
    purchaseErrorListener: silent,
  };
  return Object.assign(phone, { open: createAppStore(iap as unknown as typeof ExpoIap) });
}

it('brings what was never finished, and stays connected for as long as somebody needs it', async () => {
  const unfinished = { id: '712', productId: 'orvo.try', purchaseToken: 'signed', purchaseState: 'purchased' };
  const { calls, open } = createPhone([unfinished, { ...unfinished, id: '713', purchaseToken: null }]);
  const brought: IapPurchase[] = [];
  const first = open();
  first.onPurchaseUpdated((purchase) => brought.push(purchase));
  await first.connect();
  const second = open();
  await Promise.all([second.connect(), first.disconnect()]);
  expect(calls).toEqual(['connect', 'connect']);
  await second.disconnect();
  expect(calls.at(-1)).toBe('disconnect');
  expect(brought).toEqual([{ productId: 'orvo.try', transactionId: '712', jws: 'signed', pending: false, raw: unfinished }]);
});

it('tells a purchase that was called off or has to be approved from one that failed', async () => {
  const phone = createPhone();
  const store = phone.open();
  const outcomes: IapPurchaseError[] = [];
  store.onPurchaseError((error) => outcomes.push(error));
  for (const code of ['user-cancelled', 'deferred-payment']) {
    phone.refusal = code;
    await store.requestPurchase('orvo.try');
  }
  expect(outcomes.map(({ cancelled, deferred }) => [cancelled, deferred])).toEqual([
    [true, false],
    [false, true],
  ]);
  phone.refusal = 'network-error';
  await expect(store.requestPurchase('orvo.try')).rejects.toThrow('refused');
});
