import { expect, it, vi } from 'vitest';
import { createPage } from '../../../tests/screens/page';
import { SampleCore } from '../../../tests/screens/sample-core';
import { connectedTo, createSampleStore } from '../../../tests/screens/sample-store';
import { useAddress } from './use-address';

const page = createPage();

function Picture() {
  const { found, retry } = useAddress({ assetId: 'a', mime: 'image/png', size: 9 }, true);
  return (
    <button aria-label="retry" onClick={retry}>
      {found?.uri ?? 'nothing'}
    </button>
  );
}

it('asks by itself once on every road, and for what costs money only when the user wants it', async () => {
  const refuse = () => Promise.reject(new Error('not here'));
  const assetAddress = vi.fn<() => Promise<string>>(refuse);
  const openOriginal = vi.fn<() => Promise<string>>(refuse);
  const store = createSampleStore(connectedTo('mac'));
  store.setState({ assetAddress, openOriginal } as object);
  const loseLine = async () => {
    await page.after(() => {
      store.setState({ connectionState: 'error', realtimeHealth: 'offline' });
    });
    await page.after(() => {
      store.setState({ connectionState: 'connected', realtimeHealth: 'live' });
    });
    await page.after(1);
  };
  const asked = () => [assetAddress.mock.calls.length, openOriginal.mock.calls.length];
  page.show(
    <SampleCore store={store}>
      <Picture />
    </SampleCore>,
  );
  await page.after(1000);
  expect(asked()).toEqual([1, 0]);
  await page.press('retry');
  await page.after(1000);
  expect(asked()).toEqual([1, 1]);
  await loseLine();
  expect(asked()).toEqual([2, 1]);
  assetAddress.mockResolvedValue('picture');
  await loseLine();
  expect([...asked(), page.text()]).toEqual([3, 1, 'picture']);
});
