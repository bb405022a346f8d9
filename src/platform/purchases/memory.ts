import { createListeners } from '../../../lib/listeners';
import type { IapPurchase, IapPurchaseError, PurchaseStore, StoreProduct } from './port';

/** A store that writes down what it is asked for, and tells what a test has it tell. */
export function createMemoryPurchaseStore(products: readonly StoreProduct[]) {
  const asked: string[] = [];
  const updated = createListeners<IapPurchase>();
  const failed = createListeners<IapPurchaseError>();
  const ask = async (what: string) => {
    asked.push(what);
    await Promise.resolve();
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
    onPurchaseUpdated: updated.add,
    onPurchaseError: failed.add,
  };
  return { store, asked, update: updated.tell, fail: failed.tell };
}
