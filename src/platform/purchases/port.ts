/** What a store of the phone's maker sells; the price in words and money of the user's country, empty when the store gives none. */
export interface StoreProduct {
  readonly id: string;
  readonly displayPrice: string;
}

export interface IapPurchase {
  /** As the store names the product. */
  readonly productId: string;
  /** This and the signed proof of the purchase are empty when the store gives none. */
  readonly transactionId: string;
  readonly jws: string;
  /** Somebody else still has to approve it. */
  readonly pending: boolean;
  /** The store's own record, by which it knows the purchase again. */
  readonly raw: unknown;
}

export interface IapPurchaseError {
  readonly cancelled: boolean;
  /** Somebody else has to approve it first. */
  readonly deferred: boolean;
  /** Empty when the store gives none. */
  readonly message: string;
}

/** Buys what is used up by its purchase. */
export interface PurchaseStore {
  /** Also brings the purchases that were never finished to those who listen. */
  connect(): Promise<void>;
  disconnect(): Promise<void>;
  fetchStoreProducts(ids: readonly string[]): Promise<readonly StoreProduct[]>;
  /** Only starts it: what comes of it is told to those who listen. */
  requestPurchase(productId: string): Promise<void>;
  /** Until then the store delivers the purchase again and again. */
  finishPurchase(purchase: IapPurchase): Promise<void>;
  onPurchaseUpdated(listener: (purchase: IapPurchase) => void): () => void;
  onPurchaseError(listener: (error: IapPurchaseError) => void): () => void;
}

/** None where credits are paid for in another way. */
export type CreatePurchaseStore = (() => PurchaseStore) | null;
