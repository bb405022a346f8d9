import { expect, it } from 'vitest';
import { createPage } from '../../../tests/screens/page';
import { SampleCore } from '../../../tests/screens/sample-core';
import { createSampleStore } from '../../../tests/screens/sample-store';
import { useKeptRead } from './use-kept-read';

const page = createPage();

function Letters() {
  const { data, keep } = useKeptRead('letters', () => new Promise<string>((resolve) => setTimeout(resolve, 100, 'read')), true);
  const send = () => {
    keep((now) => now.data && `${now.data}, sent`);
  };
  return (
    <button aria-label="send" onClick={send}>
      {data ?? 'nothing'}
    </button>
  );
}

it('has what was read and what was done since when its page comes back, before it is read again', async () => {
  const store = createSampleStore();
  const show = (isOpen: boolean) => {
    page.show(<SampleCore store={store}>{isOpen && <Letters />}</SampleCore>);
  };
  show(true);
  expect(page.text()).toBe('nothing');
  await page.after(100);
  await page.press('send');
  show(false);
  show(true);
  expect(page.text()).toBe('read, sent');
});
