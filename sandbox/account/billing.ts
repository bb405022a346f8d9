// Credits: what was spent on what, and buying more. Whoever opens an order's code pays it.
import type { Clock } from '../../lib/clock';
import { portionOf, type Dialect } from '../dialect/dialect';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { Person } from './people';
import { pastStatement, type StatementEntry } from './statement';

/**
 * An order is never edited in place: settle stores a copy with the new status under the same id.
 * The amount is the price label as text, such as ¥30.00, while points already include the bonus,
 * so 315 for credits-300.
 */
export interface Order {
  readonly id: string;
  readonly userId: string;
  readonly status: 'pending' | 'paid' | 'credited' | 'expired' | 'cancelled';
  readonly qrCodeUrl: string;
  readonly amount: string;
  readonly points: number;
}

export interface Billing {
  routes(people: readonly Person[]): Readonly<Record<string, Handler>>;
  /** Newest first. */
  orders(): readonly Order[];
  /** "paid" has arrived at the payment service, "credited" is on the account, too. */
  settle(orderId: string, status: Order['status']): void;
  /** Whether a code can be paid at all; without it orders come with an address that no payment app knows. */
  isSetUp: boolean;
  /** How long the past is. */
  pastEntries: number;
}

interface BillingOptions {
  readonly dialect: Dialect;
  readonly clock: Clock;
  /**
   * Ids double as map keys and as the last part of the payment address, so a repeated id would
   * replace an earlier order.
   */
  readonly makeId: () => string;
  readonly personOf: (call: Call) => Person;
}

/**
 * Balances are kept as bigint in millionths of a point, so 60 points are 60,000,000 there.
 */
const MICRO = 1_000_000;
/**
 * The map at the end puts the default channels before the product's own fields, so credits-1980
 * keeps its single channel. The App Store id is derived from the plain one: credits-60 becomes
 * orvo.credits-60.
 */
const products = [
  { id: 'credits-60', name: '体验包', points: 60, totalPoints: 60, price: '¥6.00' },
  { id: 'credits-300', name: '常用包', points: 300, bonusPoints: 15, totalPoints: 315, price: '¥30.00' },
  { id: 'credits-980', name: '团队包', points: 980, bonusPoints: 90, totalPoints: 1070, price: '¥98.00' },
  { id: 'credits-1980', name: '工作室包', points: 1980, bonusPoints: 220, totalPoints: 2200, price: '¥198.00', channels: ['alipay'] },
].map((product) => ({ channels: ['wechat', 'alipay'], ...product, enabled: true, appleProductId: `orvo.${product.id}` }));

export function createBilling({ clock, dialect, makeId, personOf }: BillingOptions): Billing {
  // Setting an existing key keeps its place in a Map, so a settled order does not move and
  // reversing the values still gives the newest first.
  const orders = new Map<string, Order>();
  const booked = new Map<number, readonly StatementEntry[]>();
  /** Whom the App Store has sold what, by its own numbers. */
  const purchases = new Map<string, { readonly userId: number; readonly points: number }>();
  // Empty until routes is called; before that, settle finds no owner and does nothing.
  let people: readonly Person[] = [];

  // The first look at a person's statement draws up the past and keeps it. A later change of
  // pastEntries therefore reaches only people whose statement nobody has asked for and who have
  // not been credited yet.
  const statementOf = (person: Person) => {
    const entries = booked.get(person.id) ?? pastStatement(person, billing.pastEntries, clock.wall());
    booked.set(person.id, entries);
    return entries;
  };
  // Raises the balance and puts a matching entry at the front of the statement. It does not look
  // for repeats, so both callers must make sure that a reference is credited once.
  const credit = (person: Person, points: number, reference: string) => {
    // The past is fetched before the balance moves, because pastStatement is handed the whole
    // person, balance included.
    const before = statementOf(person);
    // BigInt throws on a fraction, so points times MICRO must be a whole number.
    person.balanceMicroCredits += BigInt(points * MICRO);
    // Amounts count what was spent, so a recharge is negative: 60 points are booked as
    // -60,000,000, while the balance after it goes up.
    const entry = {
      statement_id: `st-${reference}`,
      meter_key: 'recharge',
      reason: '充值',
      occurred_at: new Date(clock.wall()).toISOString(),
      amount_ucr: -points * MICRO,
      balance_after_ucr: Number(person.balanceMicroCredits),
    };
    booked.set(person.id, [entry, ...before]);
  };
  const orderIn = ({ params }: Call): Order => {
    const order = orders.get(params['id'] ?? '');
    if (order === undefined) throw new Refusal(json({ error: 'order_not_found', message: '没有这个订单。' }, 404));
    return order;
  };
  // Orders name a product by its own id and the App Store by the derived one; both searches end in
  // the same refusal when nothing fits.
  const productBy = (field: 'id' | 'appleProductId', wanted: string) => {
    const product = products.find((each) => each[field] === wanted);
    if (product === undefined) throw new Refusal(json({ error: 'product_not_found', message: '没有这个套餐。' }, 400));
    return product;
  };

  // The closures read isSetUp and pastEntries from this object at the time of use, so a caller can
  // change them while the sandbox runs.
  const billing: Billing = {
    isSetUp: true,
    pastEntries: 120,
    orders: () => [...orders.values()].reverse(),
    settle(orderId, status) {
      const order = orders.get(orderId);
      const person = people.find(({ id }) => String(id) === order?.userId);
      // Credited is final, which keeps a second payment from adding points again. The other states
      // may still replace one another, and an unknown order or owner is passed over silently.
      if (order === undefined || person === undefined || order.status === 'credited') return;
      orders.set(orderId, { ...order, status });
      if (status === 'credited') credit(person, order.points, orderId);
    },
    routes(known) {
      people = known;
      return {
        'GET /api/v1/user/points': (call) => json({ balanceUcr: String(personOf(call).balanceMicroCredits) }),
        'GET /api/v1/billing/statement': (call) => {
          const entries = statementOf(personOf(call));
          // The cursor is an offset into the list, and none means 0. With 120 entries and pages of
          // 50, the cursors are empty, 50 and 100.
          const from = Number(call.text('cursor') || 0);
          const next = from + portionOf(dialect, Math.min(100, Number(call.text('limit') || 50)));
          const items = entries.slice(from, next);
          // Two ways to tell whether more follows, chosen by the dialect. With exactly 100 entries
          // and a cursor of 50, the first says no, while the second takes the full page as a sign
          // of more and leads to an empty one.
          const more = dialect.or('ends', next < entries.length, () => from + items.length === next);
          return json({ items, has_more: more, next_cursor: more ? String(next) : '' });
        },
        'GET /api/v1/billing/recharge-products': (call) => json({ data: personOf(call).enterprise === undefined ? products : [] }),
        'POST /api/v1/billing/payment-orders': (call) => {
          const person = personOf(call);
          const product = productBy('id', call.text('productId'));
          const id = makeId();
          // Price and points are copied from the product, so crediting needs nothing but the
          // order. While isSetUp holds, the address leads to the pay route below, on the origin of
          // this call.
          const order: Order = {
            id,
            userId: String(person.id),
            status: 'pending',
            qrCodeUrl: billing.isSetUp ? `${call.url.origin}/pay/${id}` : `orvo-pay://${call.text('channel')}/${id}`,
            amount: product.price,
            points: product.totalPoints,
          };
          orders.set(id, order);
          return json(order);
        },
        'GET /api/v1/billing/payment-orders/:id': (call) => {
          personOf(call);
          return json(orderIn(call));
        },
        'GET /pay/:id': (call) => {
          const { id, amount } = orderIn(call);
          // Goes from pending straight to credited, without a stop at paid. Opening the address
          // again changes nothing and gives the same text.
          billing.settle(id, 'credited');
          return { status: 200, headers: { 'content-type': 'text/plain; charset=utf-8' }, body: `已支付 ${amount}` };
        },
        'POST /api/v1/billing/apple-iap/confirm': (call) => {
          const person = personOf(call);
          const transactionId = call.text('transactionId');
          const { totalPoints: points } = productBy('appleProductId', call.text('productId'));
          const known = purchases.get(transactionId);
          // A transaction belongs to the account that confirmed it first. This check must come
          // before the credit, or a second account would be paid for the same purchase.
          if (known !== undefined && known.userId !== person.id)
            throw new Refusal(json({ error: 'payment_owner_conflict', message: '这笔购买属于另一个账号。' }, 409));
          // Only the first confirmation adds points. Repeating t1 for credits-300 adds 315 once,
          // and the second reply differs by saying that nothing was applied.
          if (known === undefined) credit(person, points, `IAP-${transactionId}`);
          purchases.set(transactionId, { userId: person.id, points });
          const balance = Number(person.balanceMicroCredits) / MICRO;
          const facts = { status: 'credited', orderId: `IAP-${transactionId}`, points, balance };
          return json({ data: { ...facts, applied: known === undefined, projectionPending: false } });
        },
      };
    },
  };
  return billing;
}
