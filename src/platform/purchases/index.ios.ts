import {
  endConnection,
  ErrorCode,
  fetchProducts,
  finishTransaction,
  getPendingTransactionsIOS,
  initConnection,
  isUserCancelledError,
  purchaseErrorListener,
  purchaseUpdatedListener,
  requestPurchase,
  type Purchase,
} from 'expo-iap';
import { createSerialQueue } from '../../../lib/serial-queue';
import type { CreatePurchaseStore, IapPurchase, IapPurchaseError, PurchaseStore } from './port';

/** The phone has one connection for all: it ends when nobody holds it any more. */
const holders = new Set<PurchaseStore>();
const turns = createSerialQueue();

const toIapPurchase = (raw: Purchase): IapPurchase => ({
  productId: raw.productId,
  transactionId: raw.id,
  jws: raw.purchaseToken ?? '',
  pending: raw.purchaseState === 'pending',
  raw,
});

const toIapPurchaseError = (error: { readonly code?: ErrorCode; readonly message?: string }): IapPurchaseError => ({
  cancelled: isUserCancelledError(error),
  deferred: error.code === ErrorCode.DeferredPayment || error.code === ErrorCode.Pending,
  message: error.message ?? '',
});

export const createPurchaseStore: CreatePurchaseStore = () => {
  const onUpdate = new Set<(purchase: IapPurchase) => void>();
  const onFailure = new Set<(error: IapPurchaseError) => void>();
  const store: PurchaseStore = {
    async connect() {
      await turns.run(async () => {
        await initConnection();
        holders.add(store);
      });
      // The phone itself repeats them only when the app starts.
      getPendingTransactionsIOS().then(
        (unfinished) => {
          for (const purchase of unfinished.map(toIapPurchase))
            if (purchase.jws !== '') for (const listener of onUpdate) listener(purchase);
        },
        () => undefined,
      );
    },
    disconnect: () =>
      turns.run(async () => {
        if (holders.delete(store) && holders.size === 0) await endConnection();
      }),
    async fetchStoreProducts(ids) {
      const products = await fetchProducts({ skus: [...ids], type: 'in-app' });
      return (products ?? []).map(({ id, displayPrice }) => ({ id, displayPrice }));
    },
    async requestPurchase(sku) {
      try {
        await requestPurchase({ request: { apple: { sku } }, type: 'in-app' });
      } catch (error) {
        // What the user or a parent decides is an outcome, not a request that failed.
        const outcome = toIapPurchaseError(error as Error);
        if (!outcome.cancelled && !outcome.deferred) throw error;
        for (const listener of onFailure) listener(outcome);
      }
    },
    async finishPurchase({ raw }) {
      await finishTransaction({ purchase: raw as Purchase, isConsumable: true });
    },
    onPurchaseUpdated(listener) {
      onUpdate.add(listener);
      const subscription = purchaseUpdatedListener(
        (purchase) => {
          listener(toIapPurchase(purchase));
        },
        // A purchase that could not be credited has to come again.
        { dedupeTransactionIOS: false },
      );
      return () => {
        onUpdate.delete(listener);
        subscription.remove();
      };
    },
    onPurchaseError(listener) {
      onFailure.add(listener);
      const subscription = purchaseErrorListener((error) => {
        listener(toIapPurchaseError(error));
      });
      return () => {
        onFailure.delete(listener);
        subscription.remove();
      };
    },
  };
  return store;
};
