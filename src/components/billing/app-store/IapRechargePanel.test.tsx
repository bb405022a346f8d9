import { expect, it, vi } from 'vitest';
import { createPage } from '../../../../tests/screens/page';
import { SampleCore } from '../../../../tests/screens/sample-core';
import { createSampleStore } from '../../../../tests/screens/sample-store';
import { createMemoryPurchaseStore } from '../../../platform/purchases/memory';

const page = createPage();
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

it('tells of the credits also when the login was renewed to get them', async () => {
  // What the page says of the build asks for it.
  vi.stubGlobal('__DEV__', false);
  const { IapRechargePanel } = await import('./IapRechargePanel');
  let balance = 20;
  const pack = { id: 'try', name: '尝鲜包', totalPoints: 100, price: '¥10.00', enabled: true, appleProductId: 'orvo.try' };
  const account = {
    listRechargeProducts: () => Promise.resolve([pack]),
    getPointBalance: () => Promise.resolve({ balance }),
    async confirmAppleIap({ transactionId }: { readonly transactionId: string }) {
      store.setState({ accountAccessToken: 'new' });
      await wait(100);
      balance += 100;
      return { status: 'credited', orderId: `IAP-${transactionId}`, points: 100, applied: true };
    },
  };
  const store = createSampleStore({ accountAccessToken: 'old' }, account);
  const phone = createMemoryPurchaseStore([{ id: 'orvo.try', displayPrice: '¥12.00' }]);
  const createStore = () => ({ ...phone.store, connect: () => wait(50) as Promise<void> });
  page.show(
    <SampleCore store={store}>
      <IapRechargePanel createStore={createStore} onBack={() => undefined} />
    </SampleCore>,
  );
  await page.after(1000);
  await page.press('立即购买 · ¥12.00');
  await page.after(() => {
    phone.update({ productId: 'orvo.try', transactionId: '712', jws: 'signed', pending: false, raw: null });
  });
  await page.after(1000);
  expect(phone.asked).toContain('finish 712');
  expect(page.text()).toContain('入账成功');
});
