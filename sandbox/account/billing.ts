// Credits: what was spent on what, and buying more. Whoever opens an order's code pays it.
import type { Clock } from '../../lib/clock';
import { createSeededRandom } from '../../lib/random';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { Person } from './people';

interface Order {
  readonly id: string;
  readonly userId: string;
  status: 'pending' | 'credited';
  readonly qrCodeUrl: string;
  readonly amount: string;
  readonly points: number;
}

interface BillingOptions {
  readonly clock: Clock;
  readonly makeId: () => string;
  readonly personOf: (call: Call) => Person;
}

const MICRO = 1_000_000;
const products = [
  { id: 'credits-60', name: '60 积分', points: 60, totalPoints: 60, price: '6.00' },
  { id: 'credits-300', name: '300 积分', points: 300, bonusPoints: 15, totalPoints: 315, price: '30.00' },
  { id: 'credits-980', name: '980 积分', points: 980, bonusPoints: 90, totalPoints: 1070, price: '98.00' },
].map((product) => ({ ...product, enabled: true, channels: ['wechat', 'alipay'] }));

const scenes = [
  { meter_key: 'ai_usage', reason: 'Tidewater 3 · 对话', most: 1.8 },
  { meter_key: 'ai_usage', reason: '瀚海 Max · 对话', most: 0.6 },
  { meter_key: 'app_create', reason: '云端 App「库存助手」', most: 9 },
  { meter_key: 'proof_storage', reason: '云存储 2.4 GB', most: 0.3 },
];

export function createBilling({ clock, makeId, personOf }: BillingOptions) {
  const orders = new Map<string, Order>();
  const booked = new Map<number, readonly Readonly<Record<string, unknown>>[]>();

  /** 120 entries over the last weeks, ending at the balance of today. */
  const statementOf = (person: Person) => {
    const known = booked.get(person.id);
    if (known !== undefined) return known;
    const chance = createSeededRandom(person.id);
    let balance = Number(person.balanceMicroCredits);
    const entries = Array.from({ length: 120 }, (_, at) => {
      const recharge = at % 40 === 37;
      const scene = scenes[Math.floor(chance() * scenes.length)];
      const amount = recharge ? -300 * MICRO : Math.round(chance() * (scene?.most ?? 1) * MICRO);
      const entry = {
        statement_id: `st-${person.id}-${1000 - at}`,
        meter_key: recharge ? 'recharge' : scene?.meter_key,
        reason: recharge ? '微信支付' : scene?.reason,
        occurred_at: new Date(clock.wall() - at * 5.3 * 3_600_000).toISOString(),
        amount_ucr: amount,
        balance_after_ucr: balance,
      };
      balance += amount;
      return entry;
    });
    booked.set(person.id, entries);
    return entries;
  };

  const pay = (order: Order, person: Person) => {
    if (order.status === 'credited') return;
    order.status = 'credited';
    const amount = order.points * MICRO;
    const before = statementOf(person);
    person.balanceMicroCredits += BigInt(amount);
    booked.set(person.id, [
      {
        statement_id: `st-${order.id}`,
        meter_key: 'recharge',
        reason: '充值',
        occurred_at: new Date(clock.wall()).toISOString(),
        amount_ucr: -amount,
        balance_after_ucr: Number(person.balanceMicroCredits),
      },
      ...before,
    ]);
  };
  const orderIn = ({ params }: Call): Order => {
    const order = orders.get(params['id'] ?? '');
    if (order === undefined) throw new Refusal(json({ error: 'order_not_found', message: '没有这个订单。' }, 404));
    return order;
  };

  const routes = (people: readonly Person[]): Readonly<Record<string, Handler>> => ({
    'GET /api/v1/user/points': (call) => json({ balanceUcr: String(personOf(call).balanceMicroCredits) }),
    'GET /api/v1/billing/statement': (call) => {
      const entries = statementOf(personOf(call));
      const from = Number(call.text('cursor') || 0);
      const next = from + Math.min(100, Number(call.text('limit') || 50));
      const more = next < entries.length;
      return json({ items: entries.slice(from, next), has_more: more, next_cursor: more ? String(next) : '' });
    },
    'GET /api/v1/billing/recharge-products': (call) => json({ data: personOf(call).enterprise === undefined ? products : [] }),
    'POST /api/v1/billing/payment-orders': (call) => {
      const person = personOf(call);
      const product = products.find(({ id }) => id === call.text('productId'));
      if (product === undefined) throw new Refusal(json({ error: 'product_not_found', message: '没有这个套餐。' }, 400));
      const id = makeId();
      const order: Order = {
        id,
        userId: String(person.id),
        status: 'pending',
        qrCodeUrl: `${call.url.origin}/pay/${id}`,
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
      const order = orderIn(call);
      const person = people.find(({ id }) => String(id) === order.userId);
      if (person !== undefined) pay(order, person);
      return { status: 200, headers: { 'content-type': 'text/plain; charset=utf-8' }, body: `已支付 ¥${order.amount}` };
    },
  });
  return { routes };
}
