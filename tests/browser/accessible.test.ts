import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { button, open, openHistory, signIn } from './app';

/** What a screen reader can only call by its kind. */
const nameless = async (page: Page) =>
  (await page.locator('body').ariaSnapshot()).match(/^ *- (button|link|checkbox|radio|switch|tab|menuitem|slider|textbox)\b(?! ").*$/gm) ??
  [];

const inFocus = (page: Page) => page.evaluate(() => document.activeElement?.getAttribute('aria-label'));

it('names all that can be pressed, and lets nobody behind what lies in front', async () => {
  const page = await open();
  await button(page, '登录').waitFor();
  expect(await nameless(page)).toEqual([]);
  await signIn(page, '13800138001');
  await button(page, /晓禾的工作电脑/).click();
  await button(page, /^定时任务/).waitFor();
  expect(await nameless(page)).toEqual([]);

  await openHistory(page);
  await button(page, '关闭抽屉').press('Shift+Tab');
  await page.keyboard.press('Shift+Tab');
  expect(await page.evaluate(() => document.activeElement?.closest('[aria-modal]') !== null)).toBe(true);
  await button(page, '打开历史会话抽屉').focus();
  expect(await inFocus(page)).not.toBe('打开历史会话抽屉');
  await button(page, /^结账按钮被键盘挡住/).press('Shift+F10');
  await button(page, '改名').waitFor();
  expect(await nameless(page)).toEqual([]);
  await button(page, '取消').click();

  await button(page, '打开我的页面').click();
  await button(page, '返回会话首页').waitFor();
  await button(page, '关闭抽屉').waitFor({ state: 'detached' });
  await page.keyboard.press('Tab');
  expect(await inFocus(page)).toBe('返回会话首页');
  expect(await nameless(page)).toEqual([]);

  for (const path of ['/apps', '/store', '/messages', '/billing', '/diagnostics']) {
    await page.goto(new URL(path, page.url()).href);
    await page.getByRole('heading').first().waitFor();
    expect({ path, nameless: await nameless(page) }).toEqual({ path, nameless: [] });
  }
});
