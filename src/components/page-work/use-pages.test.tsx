import { expect, it } from 'vitest';
import { createPage } from '../../../tests/screens/page';
import { usePages } from './use-pages';
import { useRead } from './use-read';

const page = createPage();
const soon = <Value,>(value: Value, ms: number) => new Promise<Value>((resolve) => setTimeout(resolve, ms, value));

let visits = 0;
let isAway = false;
/** The first page takes 10 ms, each further one 100. */
function List() {
  const first = useRead(async () => {
    await soon(null, 10);
    if (isAway) throw new Error('away');
    return [`${++visits}.1`];
  }, true);
  const { busy, error, refresh, more, retry } = usePages(first, async (shown) => {
    await soon(null, 100);
    if (shown.length === 3) throw new Error('no more');
    return [...shown, `${visits}.${shown.length + 1}`];
  });
  return (
    <>
      <button aria-label="refresh" onClick={() => void refresh()} />
      <button aria-label="more" onClick={() => void more()} />
      <button aria-label="retry" onClick={() => void retry()} />
      <button aria-label="come back" onClick={() => void first.again()} />
      {[...(first.data ?? ['nothing']), busy, ...[first.error, error].map((one) => one instanceof Error && one.message)]
        .filter(Boolean)
        .join(' ')}
    </>
  );
}

it('grows by one page at a time, and begins anew whenever it is refreshed', async () => {
  visits = 0;
  page.show(<List />);
  expect(page.text()).toBe('nothing');
  await page.after(10);
  await page.press('more');
  await page.press('more');
  expect(page.text()).toBe('1.1 more');
  await page.after(100);
  expect(page.text()).toBe('1.1 1.2');

  // The refresh takes over: the page that was asked for before is not put behind the new list.
  await page.press('more');
  await page.press('refresh');
  await page.after(10);
  expect(page.text()).toBe('2.1');
  await page.after(200);
  expect(page.text()).toBe('2.1');

  for (const _ of [2, 3, 4]) {
    await page.press('more');
    await page.after(100);
  }
  expect(page.text()).toBe('2.1 2.2 2.3 no more');
});

it('tells of a failure until what has failed is done, or the list was read anew', async () => {
  visits = 0;
  page.show(<List />);
  await page.after(10);
  isAway = true;
  await page.press('refresh');
  await page.after(10);
  expect(page.text()).toBe('1.1 away');
  isAway = false;
  await page.press('retry');
  await page.after(10);
  expect(page.text()).toBe('2.1');

  for (const press of ['more', 'more', 'more', 'retry']) {
    await page.press(press);
    await page.after(100);
  }
  expect(page.text()).toBe('2.1 2.2 2.3 no more');
  await page.press('come back');
  await page.after(10);
  expect(page.text()).toBe('3.1');
});
