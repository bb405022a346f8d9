import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { button, here, openAtHome, untilKept } from './app';
import { createGallery } from './gallery';

const gallery = createGallery();

/** With its draft read: until then the composer takes no key. */
async function open(specimen: string) {
  const opened = await gallery.open(specimen);
  await opened.page.locator('textarea:not([readonly])').first().waitFor();
  return opened;
}

const inputOf = (page: Page) => page.getByLabel('消息输入框');
const shown = (page: Page) => inputOf(page).evaluate((input: HTMLTextAreaElement) => [input.value, input.selectionStart] as const);

it('has text and cursor back after a reload, and keeps two drafts apart', async () => {
  const { page } = await open('composer');
  await inputOf(page).pressSequentially('整理 the folder');
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('ArrowLeft');
  await untilKept(page, '整理 the folder');
  await untilKept(page, '"start":11');
  await page.reload();
  await expect.poll(() => shown(page)).toContain('整理 the folder');
  await inputOf(page).focus();
  await expect.poll(() => shown(page)).toEqual(['整理 the folder', 11]);

  await page.getByText('home:/two').click();
  expect(await shown(page)).toEqual(['', 0]);
  await inputOf(page).pressSequentially('two');
  await page.getByText('home:/one').click();
  await expect.poll(() => shown(page)).toContain('整理 the folder');
  await page.getByText('home:/two').click();
  await expect.poll(() => shown(page)).toContain('two');
});

it('has one draft in all pages of the browser: what is written or sent in one is so in the others', async () => {
  const page = await openAtHome();
  const other = await page.context().newPage();
  await other.goto(page.url());
  await button(other, '打开历史会话抽屉').waitFor();
  await inputOf(page).fill('from here');
  await expect.poll(() => shown(other)).toContain('from here');
  await inputOf(other).focus();
  await other.keyboard.press('Control+End');
  await other.keyboard.type(' and from there');
  await expect.poll(() => shown(page)).toContain('from here and from there');
  await button(other, /^发送/).click();
  await expect.poll(() => shown(page)).toContain('');
});

it('names an app by keyboard, deletes it whole, and undoes both', async () => {
  const { page } = await open('composer');
  await inputOf(page).pressSequentially('ask #');
  await page.getByRole('button', { name: '提及灯笼库存' }).waitFor();
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await expect.poll(() => shown(page)).toEqual(['ask Word Garden ', 16]);
  await page.keyboard.press('Backspace');
  await page.keyboard.press('Backspace');
  expect(await shown(page)).toEqual(['ask ', 4]);
  await page.keyboard.press('Control+z');
  expect((await shown(page))[0]).toBe('ask Word Garden');
  // Still the app, not just its name.
  expect(await page.getByText('Word Garden', { exact: true }).count()).toBe(1);
  await page.keyboard.press('Control+End');
  await page.keyboard.press('Backspace');
  expect(await shown(page)).toEqual(['ask ', 4]);
});

it('takes Chinese from an input method, a paste, and a key in the middle of a long text', async () => {
  const { page, devtools } = await open('composer');
  await inputOf(page).focus();
  for (const text of ['n', 'ni', 'nih', '你好'])
    await devtools.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  // Chosen with Enter, which neither breaks the line nor sends.
  await devtools.send('Input.insertText', { text: '你好' });
  expect(await shown(page)).toEqual(['你好', 2]);

  const paragraph = `${'读一读 and answer. '.repeat(36)}[茶](orvo-app://tea-timer)\n`;
  await page.evaluate((text) => {
    const data = new DataTransfer();
    data.setData('text/plain', text);
    const target = document.activeElement;
    if (target?.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, cancelable: true, bubbles: true })) === true)
      document.execCommand('insertText', false, text);
  }, paragraph.repeat(50));
  const [long, cursor] = await shown(page);
  expect(long.match(/茶\n/g)).toHaveLength(50);
  expect([long.includes('orvo-app'), cursor]).toEqual([false, long.length]);

  await inputOf(page).evaluate((input: HTMLTextAreaElement) => {
    input.setSelectionRange(10_000, 10_000);
  });
  await page.keyboard.type('quick');
  expect(await shown(page)).toEqual([`${long.slice(0, 10_000)}quick${long.slice(10_000)}`, 10_005]);
  await page.keyboard.press('Control+z');
  expect((await shown(page))[0]).toBe(long);
});

it('says that a draft cannot be read, and does not write over it before something new is written', async () => {
  const { page } = await open('composer');
  await inputOf(page).pressSequentially('precious');
  await untilKept(page, 'precious');
  await page.getByText('leave').click();
  const damage = 'healthy = IDBObjectStore.prototype.get; IDBObjectStore.prototype.get = () => { throw Error("damaged"); }';
  await page.evaluate(damage);
  await page.getByText('return').click();
  await page.getByText('草稿无法读取：请重试').waitFor();
  expect(await shown(page)).toEqual(['', 0]);
  await page.evaluate('IDBObjectStore.prototype.get = healthy');
  await page.getByText('leave').click();
  await page.getByText('return').click();
  await expect.poll(() => shown(page)).toContain('precious');
});

it('shows at once that it sends, and keeps the text when the screen refuses it', async () => {
  const { page } = await open('composer');
  await inputOf(page).pressSequentially('please fail');
  const isBusy = await page.getByRole('button', { name: '发送', exact: true }).evaluate((button: HTMLElement) => {
    button.click();
    return new Promise(requestAnimationFrame).then(() => button.ariaBusy);
  });
  expect(isBusy).toBe('true');
  await page.getByText('工作区已变化，草稿已保留').waitFor();
  expect((await shown(page))[0]).toBe('please fail');
  for (let key = 0; key < 4; key++) await page.keyboard.press('Backspace');
  await page.getByRole('button', { name: '发送', exact: true }).click();
  await expect.poll(() => shown(page)).toEqual(['', 0]);
});

it('sends no draft for a finger that wanted to stop an answer which has just ended', async () => {
  const page = await openAtHome();
  const { pace } = here().world;
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  await inputOf(page).last().fill('整理下载');
  await inputOf(page).last().press('Tab');
  pace.speed = 0.1;
  await button(page, /^发送/).click();
  await button(page, '停止生成').waitFor();
  await inputOf(page).last().fill('还没写完的');
  await inputOf(page).last().blur();
  /** How long the place of the stop rests before it sends. */
  const rest = button(page, '停止生成').evaluate((stop) => {
    const { x, y, width, height } = stop.getBoundingClientRect();
    return new Promise<number>((resolve) => {
      let stopped = 0;
      const look = () => {
        const found = document.elementFromPoint(x + width / 2, y + height / 2)?.closest('button');
        if (found?.ariaLabel === '停止生成' && !found.disabled) stopped = performance.now();
        if (found?.ariaLabel === '发送') resolve(performance.now() - stopped);
        else requestAnimationFrame(look);
      };
      look();
    });
  });
  pace.speed = 10;
  expect(await rest).toBeGreaterThan(500);
});
