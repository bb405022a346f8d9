import { expect, it } from 'vitest';
import { codedError, tellUser } from '../../../../lib/coded-error';
import { createMemoryPurchaseStore } from '../../../platform/purchases/memory';
import type { IapPurchase } from '../../../platform/purchases/port';
import { readProducts } from '../payment-order';
import { appStoreTexts as texts } from '../texts';
import { createIapRechargeController, initialIapPanelState } from './iap-recharge';

const settle = () => new Promise((resolve) => setTimeout(resolve, 0));
const purchase = (transactionId: string): IapPurchase => ({
  productId: 'store.small',
  transactionId,
  jws: `signed-${transactionId}`,
  pending: false,
  raw: null,
});
const pack = (id: string, appleProductId: unknown) => ({ id, name: id, totalPoints: 100, price: '¥10', enabled: true, appleProductId });

const packs = readProducts([pack('small', ' store.small '), pack('large', 'store.large'), pack('elsewhere', ' ')]);

/** What the store and the account service are asked for stands in one list, in its order. */
function open() {
  const { store, asked, update, fail } = createMemoryPurchaseStore([
    { id: 'store.small', displayPrice: 'CN¥12' },
    { id: 'store.large', displayPrice: '' },
  ]);
  const service = {
    balance: () => Promise.resolve(500),
    confirm: (id: string): Promise<unknown> => Promise.resolve({ status: 'credited', orderId: `IAP-${id}`, points: 100, applied: true }),
  };
  let state = initialIapPanelState;
  const controller = createIapRechargeController(
    {
      store,
      listProducts: () => Promise.resolve(packs),
      loadBalance: () => service.balance(),
      confirm({ transactionId, jws }) {
        asked.push(`confirm ${transactionId} ${jws}`);
        return service.confirm(transactionId);
      },
    },
    (next) => {
      state = next;
    },
  );
  return { controller, service, update, fail, now: () => state, since: () => asked.splice(0) };
}

/** An answer that a test gives when it wants to. */
function later<Value>() {
  let give: (value: Value) => void = () => undefined;
  const answer = new Promise<Value>((resolve) => {
    give = resolve;
  });
  return { answer, give };
}

it('sells what the App Store has, and finishes a purchase when it is credited', async () => {
  const { controller, update, now, since } = open();
  await controller.load();
  expect(now().rows.map(({ id, price }) => `${id} ${price}`)).toEqual(['small CN¥12', 'large ¥10']);
  expect(since()).toEqual(['connect', 'products store.small store.large']);

  void controller.purchase();
  void controller.purchase();
  await settle();
  expect(now().busy).toBe(texts.starting);
  update(purchase('1'));
  update(purchase('1'));
  await settle();
  expect(since()).toEqual(['buy store.small', 'confirm 1 signed-1', 'finish 1']);
  expect(now()).toMatchObject({ phase: 'done', credited: 100, balance: 500, busy: null, notice: null });

  await controller.rechargeAgain();
  expect(now()).toMatchObject({ phase: 'pick', selectedProductId: 'small' });
});

it.each([
  ['the service is away', () => Promise.reject(tellUser('无网络')), texts.notCredited('无网络')],
  ['nothing was credited', () => Promise.resolve({ status: 'received', orderId: 'IAP-1' }), texts.notCredited(texts.noResult)],
  ['another order was', () => Promise.resolve({ status: 'credited', orderId: 'IAP-2' }), texts.notCredited(texts.noResult)],
])('keeps a purchase open while %s, and a retry only credits it', async (_, answer, error) => {
  const { controller, service, update, now, since } = open();
  await controller.load();
  await controller.purchase();
  since();
  const { confirm } = service;
  service.confirm = answer;
  update(purchase('1'));
  await settle();
  expect(now()).toMatchObject({ phase: 'pick', busy: null, error, retryable: true });
  service.confirm = confirm;
  await controller.retry();
  expect(since()).toEqual(['confirm 1 signed-1', 'confirm 1 signed-1', 'finish 1']);
  expect(now().phase).toBe('done');
});

it('leaves a purchase in dispute to the support, and sells on', async () => {
  const { controller, service, update, now, since } = open();
  await controller.load();
  for (const [code, reviewOrderId] of [
    ['payment_state_conflict', 'IAP-1'],
    ['payment_owner_conflict', null],
  ] as const) {
    service.confirm = () => Promise.reject(codedError(code));
    update(purchase('1'));
    await settle();
    expect(now()).toMatchObject({ error: texts.conflicts[code], retryable: false, reviewOrderId });
  }
  since();
  await controller.retry();
  expect(since()).toEqual([]);
  await controller.purchase();
  expect(since()).toEqual(['buy store.small']);
});

it('says how a purchase ended that brought nothing', async () => {
  const { controller, update, fail, now, since } = open();
  await controller.load();
  const failure = { cancelled: false, deferred: false, message: '' };
  for (const [end, expected] of [
    [() => fail({ ...failure, cancelled: true }), { error: null, notice: null }],
    [() => fail({ ...failure, deferred: true }), { error: null, notice: texts.waiting }],
    [() => update({ ...purchase('1'), pending: true }), { error: null, notice: texts.waiting }],
    [() => update({ ...purchase('1'), jws: '' }), { error: texts.incomplete, notice: null }],
    [() => fail(failure), { error: texts.notBought, notice: null }],
  ] as const) {
    await controller.purchase();
    end();
    expect(now()).toMatchObject({ busy: null, ...expected });
  }
  since();
  await controller.retry();
  expect(since()).toEqual(['buy store.small']);
});

it('credits what the store brings while the packs are read, and stays with that', async () => {
  const { controller, service, update, now } = open();
  const late = later<number>();
  const { balance } = service;
  service.balance = () => late.answer;
  const loaded = controller.load();
  await settle();
  service.balance = balance;
  update(purchase('old'));
  await settle();
  late.give(400);
  await loaded;
  expect(now()).toMatchObject({ phase: 'done', loading: false, balance: 500 });
});

it('publishes nothing once it is left, and still finishes what is being credited', async () => {
  const { controller, service, update, now, since } = open();
  await controller.load();
  const credit = later<unknown>();
  service.confirm = () => credit.answer;
  update(purchase('1'));
  await settle();
  const last = now();
  since();
  controller.dispose();
  controller.dispose();
  update(purchase('2'));
  credit.give({ status: 'credited', orderId: 'IAP-1' });
  await settle();
  // The connection is needed for that.
  expect(since()).toEqual(['finish 1', 'disconnect']);
  expect(now()).toBe(last);
});
