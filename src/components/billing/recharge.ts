// Buying credits: choosing a pack (pick), paying the order's code (qr), the credits are there (done).
import { createStore, type StoreApi } from 'zustand';
import type { Clock } from '../../../lib/clock';
import { isOutcomeUnknown, requireAnswer } from '../../../lib/write-or-find';
import type { AccountCalls } from '../../features/control-plane/account/account-calls';
import type { AppState } from '../../platform/app-state/port';
import { failureWords } from './failure-words';
import { followOrder } from './follow-order';
import {
  allowsChannel,
  hasRenderablePaymentQRCode,
  readOrder,
  readProducts,
  type Channel,
  type PaymentOrder,
  type RechargeProduct,
} from './payment-order';
import { rechargeTexts as texts } from './texts';

interface RechargeState {
  readonly phase: 'pick' | 'qr' | 'done';
  /** In credits; null before it was read. */
  readonly balance: number | null;
  readonly products: readonly RechargeProduct[];
  readonly loading: boolean;
  readonly error: string | null;
  readonly product: RechargeProduct | null;
  readonly channel: Channel;
  readonly ordering: boolean;
  readonly order: PaymentOrder | null;
  /** Why the order is no longer asked for. */
  readonly pollError: string | null;
}

export interface Recharge {
  readonly state: StoreApi<RechargeState>;
  /** Reads the packs, and goes on with an order that is being paid. The result ends both. */
  open(): () => void;
  reload(): void;
  choose(product: RechargeProduct): void;
  chooseChannel(channel: Channel): void;
  pay(): Promise<void>;
  /** Back to the packs. The service keeps the order. */
  leaveOrder(): void;
}

interface RechargeParts {
  readonly account: AccountCalls;
  readonly clock: Clock;
  readonly appState: AppState;
}

const start: RechargeState = {
  phase: 'pick',
  balance: null,
  products: [],
  loading: true,
  error: null,
  product: null,
  channel: 'wechat',
  ordering: false,
  order: null,
  pollError: null,
};

export function createRecharge({ account: { ask, write }, clock, appState }: RechargeParts): Recharge {
  const state = createStore<RechargeState>(() => start);
  const { getState: now, setState: set } = state;
  let isOpen = false;
  let loads = 0;
  let stopFollowing = () => undefined as void;

  const choose = (product: RechargeProduct | null) => {
    const { channel } = now();
    const fitting = allowsChannel(product, 'wechat') ? 'wechat' : 'alipay';
    set({ product, channel: allowsChannel(product, channel) ? channel : fitting });
  };

  const load = async () => {
    const current = ++loads;
    set({ loading: true, error: null });
    try {
      const [list, { balance }] = await ask((calls) => Promise.all([calls.listRechargeProducts(), calls.getPointBalance()]));
      if (current !== loads) return;
      const products = readProducts(list);
      set({ products, balance, loading: false });
      choose(products.find(({ id }) => id === now().product?.id) ?? products[0] ?? null);
    } catch (error) {
      if (current === loads) set({ loading: false, error: failureWords(error, texts.loadFailed, now().products.length === 0) });
    }
  };

  const follow = () => {
    stopFollowing();
    const { phase, order } = now();
    if (!isOpen || phase !== 'qr' || order === null || !hasRenderablePaymentQRCode(order)) return;
    stopFollowing = followOrder({
      read: () => ask((calls) => calls.getPaymentOrder(order.id)),
      clock,
      appState,
      onSettled(settled) {
        set({ order: settled, phase: 'done' });
        ask((calls) => calls.getPointBalance()).then(
          ({ balance }) => {
            set({ balance });
          },
          () => undefined,
        );
      },
      onGivenUp(error) {
        set({ pollError: failureWords(error, texts.pollFailed, true) });
      },
    });
  };

  return {
    state,
    open() {
      isOpen = true;
      void load();
      follow();
      return () => {
        isOpen = false;
        loads++;
        stopFollowing();
      };
    },
    reload: () => void load(),
    choose,
    chooseChannel(channel) {
      if (allowsChannel(now().product, channel)) set({ channel });
    },
    async pay() {
      const { product, channel, ordering } = now();
      if (product === null || ordering || !isOpen) return;
      // Marked before anything is waited for: a double tap makes one order.
      set({ ordering: true });
      try {
        // Its number stands in the answer alone.
        const order = await write(
          async (calls) => requireAnswer(readOrder(await calls.createPaymentOrder(product.id, channel))),
          undefined,
        );
        // Something else may have been chosen meanwhile: the code is for what was ordered.
        set({ order, product, channel, phase: 'qr', pollError: null });
      } catch (error) {
        set({ error: isOutcomeUnknown(error) ? texts.orderUnconfirmed : failureWords(error, texts.orderFailed, true) });
      }
      set({ ordering: false });
      follow();
    },
    leaveOrder() {
      set({ phase: 'pick', order: null, pollError: null });
      stopFollowing();
    },
  };
}
