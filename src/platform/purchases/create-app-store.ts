import type * as ExpoIap from 'expo-iap';
import type { ErrorCode, Purchase } from 'expo-iap';
import { createListeners } from '../../../lib/listeners';
import { createSerialQueue } from '../../../lib/serial-queue';
import type { IapPurchase, IapPurchaseError, PurchaseStore } from './port';

const toIapPurchase = (raw: Purchase): IapPurchase => ({
  productId: raw.productId,
  transactionId: raw.id,
  jws: raw.purchaseToken ?? '',
  pending: raw.purchaseState === 'pending',
  raw,
});

/** The phone has one connection for all its stores: it ends when none holds it any more. */
export function createAppStore(iap: typeof ExpoIap): () => PurchaseStore {
  const holders = new Set<PurchaseStore>();
  const turns = createSerialQueue();
  const toIapPurchaseError = (error: { readonly code?: ErrorCode; readonly message?: string }): IapPurchaseError => ({
    cancelled: iap.isUserCancelledError(error),
    deferred: error.code === iap.ErrorCode.DeferredPayment || error.code === iap.ErrorCode.Pending,
    message: error.message ?? '',
  });

  return () => {
    const updated = createListeners<IapPurchase>();
    const failed = createListeners<IapPurchaseError>();
    const store: PurchaseStore = {
      async connect() {
        await turns.run(async () => {
          await iap.initConnection();
          holders.add(store);
        });
        // The phone itself repeats them only when the app starts.
        iap.getPendingTransactionsIOS().then(
          (unfinished) => {
            for (const purchase of unfinished.map(toIapPurchase)) if (purchase.jws !== '') updated.tell(purchase);
          },
          () => undefined,
        );
      },
      disconnect: () =>
        turns.run(async () => {
          if (holders.delete(store) && holders.size === 0) await iap.endConnection();
        }),
      async fetchStoreProducts(ids) {
        const products = await iap.fetchProducts({ skus: [...ids], type: 'in-app' });
        return (products ?? []).map(({ id, displayPrice }) => ({ id, displayPrice }));
      },
      async requestPurchase(sku) {
        try {
          await iap.requestPurchase({ request: { apple: { sku } }, type: 'in-app' });
        } catch (error) {
          // What the user or a parent decides is an outcome, not a request that failed.
          const outcome = toIapPurchaseError(error as Error);
          if (!outcome.cancelled && !outcome.deferred) throw error;
          failed.tell(outcome);
        }
      },
      async finishPurchase({ raw }) {
        await iap.finishTransaction({ purchase: raw as Purchase, isConsumable: true });
      },
      onPurchaseUpdated(listener) {
        const stop = updated.add(listener);
        const subscription = iap.purchaseUpdatedListener(
          (purchase) => {
            listener(toIapPurchase(purchase));
          },
          // A purchase that could not be credited has to come again.
          { dedupeTransactionIOS: false },
        );
        return () => {
          stop();
          subscription.remove();
        };
      },
      onPurchaseError(listener) {
        const stop = failed.add(listener);
        const subscription = iap.purchaseErrorListener((error) => {
          listener(toIapPurchaseError(error));
        });
        return () => {
          stop();
          subscription.remove();
        };
      },
    };
    return store;
  };
}
