// Buying credits through the App Store. The user pays there and the account service credits what the store has signed; only
// then the purchase is finished. Until that the store keeps it and brings it again, so nothing paid for is lost.
//
//   pick ── purchase ──▶ the store tells ──▶ confirm ──▶ credited: finish ──▶ done
//                                              ▲   └── failed ──▶ pick, with a retry that pays nothing again
import { tellUser } from '../../../../lib/coded-error';
import { fieldsOf, numberOr, textOr } from '../../../../lib/json';
import { entryOf } from '../../../../lib/records';
import { isOutcomeUnknown } from '../../../../lib/write-or-find';
import type { IapPurchase, PurchaseStore, StoreProduct } from '../../../platform/purchases/port';
import { failureWords } from '../failure-words';
import type { RechargeProduct } from '../payment-order';
import { rechargeTexts, appStoreTexts as texts } from '../texts';
import type { CreditService } from './credit-service';

interface IapPanelState {
  readonly phase: 'pick' | 'done';
  readonly loading: boolean;
  /** What is being done about a purchase. */
  readonly busy: string | null;
  readonly error: string | null;
  readonly retryable: boolean;
  readonly notice: string | null;
  /** The packs that the App Store sells, at its prices. */
  readonly rows: readonly RechargeProduct[];
  readonly selectedProductId: string | null;
  /** In credits; null before it was read. */
  readonly balance: number | null;
  /** What the last purchase brought, in credits. */
  readonly credited: number;
  /** The order that the user should have looked at. */
  readonly reviewOrderId: string | null;
}

interface IapRechargeParts extends CreditService {
  readonly store: PurchaseStore;
}

export interface IapRechargeController {
  load(): Promise<void>;
  select(productId: string): void;
  purchase(): Promise<void>;
  /** Repeats what has failed: a purchase that is paid for is only credited. */
  retry(): Promise<void>;
  rechargeAgain(): Promise<void>;
  /** Nothing is published any more; what is being credited is still finished. */
  dispose(): void;
}

export const initialIapPanelState: IapPanelState = {
  phase: 'pick',
  loading: true,
  busy: null,
  error: null,
  retryable: true,
  notice: null,
  rows: [],
  selectedProductId: null,
  balance: null,
  credited: 0,
  reviewOrderId: null,
};

const nothing = () => undefined;

/** The store's price counts; one that it does not tell is taken from the account service. */
function toIapProductRows(packs: readonly RechargeProduct[], sold: readonly StoreProduct[]): readonly RechargeProduct[] {
  const prices = new Map(sold.map(({ id, displayPrice }) => [id, displayPrice]));
  return packs
    .filter(({ appleProductId }) => appleProductId !== '')
    .map((pack) => ({ ...pack, price: prices.get(pack.appleProductId) || pack.price }));
}

export function createIapRechargeController(
  { store, listProducts, loadBalance, confirm }: IapRechargeParts,
  onChange: (state: IapPanelState) => void,
): IapRechargeController {
  let state = initialIapPanelState;
  /** What a retry repeats. */
  let stage: 'load' | 'purchase' | 'confirm' = 'load';
  let unconfirmed: IapPurchase | null = null;
  let disposed = false;
  /** The transactions that the account service is being asked about. */
  const confirming = new Set<string>();

  const patch = (change: Partial<IapPanelState>) => {
    if (disposed) return;
    state = { ...state, ...change };
    onChange(state);
  };
  const selected = () => state.rows.find(({ id }) => id === state.selectedProductId);
  const disconnectWhenDone = () => {
    if (disposed && confirming.size === 0) store.disconnect().catch(nothing);
  };

  const load = async () => {
    stage = 'load';
    patch({ loading: true, error: null, notice: null, retryable: true });
    try {
      await store.connect();
      const [packs, balance] = await Promise.all([listProducts(), loadBalance()]);
      const ids = toIapProductRows(packs, []).map(({ appleProductId }) => appleProductId);
      const rows = toIapProductRows(packs, ids.length === 0 ? [] : await store.fetchStoreProducts(ids));
      const selectedProductId = (rows.find(({ id }) => id === state.selectedProductId) ?? rows[0])?.id ?? null;
      // A purchase that was credited meanwhile has read a newer balance.
      patch({ loading: false, rows, selectedProductId, balance: state.phase === 'done' ? state.balance : balance });
    } catch (error) {
      // What has happened to a payment meanwhile matters more.
      patch({ loading: false, error: state.error ?? failureWords(error, rechargeTexts.loadFailed, state.rows.length === 0) });
    }
  };

  const purchase = async () => {
    const row = selected();
    if (row === undefined || state.busy !== null || state.loading || state.phase !== 'pick') return;
    stage = 'purchase';
    patch({ busy: texts.starting, error: null, notice: null, retryable: true });
    try {
      await store.requestPurchase(row.appleProductId);
    } catch (error) {
      patch({ busy: null, error: failureWords(error, texts.notStarted, true) });
    }
  };

  const credit = async (bought: IapPurchase) => {
    const { productId, transactionId, jws } = bought;
    const orderId = `IAP-${transactionId}`;
    const result = fieldsOf(await confirm({ productId, transactionId, jws }));
    if (result['status'] !== 'credited' || result['orderId'] !== orderId) throw tellUser(texts.noResult);
    // One that stays unfinished comes again, and is then known to be credited.
    await store.finishPurchase(bought).catch(nothing);
    if (unconfirmed === bought) unconfirmed = null;
    return result;
  };

  const confirmAndFinish = async (bought: IapPurchase) => {
    const { transactionId, jws } = bought;
    if (transactionId === '' || jws === '') {
      stage = 'purchase';
      patch({ busy: null, error: texts.incomplete });
      return;
    }
    if (confirming.has(transactionId)) return;
    confirming.add(transactionId);
    unconfirmed = bought;
    stage = 'confirm';
    patch({ reviewOrderId: null, busy: texts.crediting, error: null, notice: null, retryable: true });
    try {
      const { points, balance, applied, projectionPending } = await credit(bought);
      const known = numberOr(balance, state.balance);
      const before = applied === true ? null : texts.creditedBefore;
      patch({
        busy: null,
        phase: 'done',
        balance: disposed ? known : await loadBalance().catch(() => known),
        credited: numberOr(points, 0),
        notice: projectionPending === true ? texts.balanceLate : before,
      });
    } catch (error) {
      // Also what comes as the service's own fault may have a name.
      const { code } = fieldsOf(isOutcomeUnknown(error) ? fieldsOf(error)['cause'] : error);
      const conflict = entryOf<string>(texts.conflicts, textOr(code, ''));
      if (conflict !== undefined) {
        const toReview = code === 'payment_owner_conflict' ? null : `IAP-${transactionId}`;
        patch({ busy: null, error: conflict, retryable: false, reviewOrderId: toReview });
      } else if (isOutcomeUnknown(error)) patch({ busy: null, error: texts.unconfirmed });
      else patch({ busy: null, error: texts.notCredited(failureWords(error, texts.serviceFailed, true) ?? '') });
    } finally {
      confirming.delete(transactionId);
      disconnectWhenDone();
    }
  };

  const subscriptions = [
    store.onPurchaseUpdated((bought) => {
      if (disposed) return;
      if (bought.pending) patch({ busy: null, notice: texts.waiting });
      else void confirmAndFinish(bought);
    }),
    store.onPurchaseError(({ cancelled, deferred, message }) => {
      if (disposed) return;
      if (cancelled) patch({ busy: null });
      else if (deferred) patch({ busy: null, notice: texts.waiting });
      else {
        stage = 'purchase';
        patch({ busy: null, error: message || texts.notBought });
      }
    }),
  ];

  return {
    load,
    select(productId) {
      if (state.rows.some(({ id }) => id === productId)) patch({ selectedProductId: productId, notice: null });
    },
    purchase,
    async retry() {
      if (!state.retryable || state.busy !== null) return;
      if (stage === 'confirm' && unconfirmed !== null) await confirmAndFinish(unconfirmed);
      else if (stage === 'purchase' && selected() !== undefined) await purchase();
      else await load();
    },
    async rechargeAgain() {
      patch({ phase: 'pick', notice: null });
      await load();
    },
    dispose() {
      if (disposed) return;
      disposed = true;
      for (const end of subscriptions) end();
      disconnectWhenDone();
    },
  };
}
