import type { IapPurchase, IapPurchaseError, PurchaseStore, StoreProduct } from './port';

/** A store that writes down what it is asked for, and tells what a test has it tell. */
export function createMemoryPurchaseStore(products: readonly StoreProduct[]) {
  const asked: string[] = [];
  const updated = new Set<(purchase: IapPurchase) => void>();
  const failed = new Set<(error: IapPurchaseError) => void>();
  const ask = async (what: string) => {
    asked.push(what);
    await Promise.resolve();
  };
  const listen = <Listener>(listeners: Set<Listener>, listener: Listener) => {
    listeners.add(listener);
    return () => {
      listeners.delete(listener);
    };
  };
  const store: PurchaseStore = {
    connect: () => ask('connect'),
    disconnect: () => ask('disconnect'),
    async fetchStoreProducts(ids) {
      await ask(`products ${ids.join(' ')}`);
      return products.filter(({ id }) => ids.includes(id));
    },
    requestPurchase: (productId) => ask(`buy ${productId}`),
    finishPurchase: ({ transactionId }) => ask(`finish ${transactionId}`),
    onPurchaseUpdated: (listener) => listen(updated, listener),
    onPurchaseError: (listener) => listen(failed, listener),
  };
  return {
    store,
    asked,
    update(purchase: IapPurchase) {
      for (const listener of updated) listener(purchase);
    },
    fail(error: IapPurchaseError) {
      for (const listener of failed) listener(error);
    },
  };
}
