import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { button, open, openProfile, signIn, untilKept } from './app';

const picker = (page: Page) => page.getByRole('heading', { name: '选择要连接的电脑' });

it('signs in, chooses a computer and is there again after a reload', async () => {
  const page = await open();
  const home = page.url();
  await signIn(page, '13800138001');
  await picker(page).waitFor();
  expect(await button(page, /书房台式机/).isDisabled()).toBe(true);
  await page.goto(`${home}profile`);
  await page.getByRole('group', { name: '当前连接的电脑' }).getByText('未选择电脑').waitFor();
  expect(await picker(page).count()).toBe(0);
  await button(page, /请选择一台电脑/).click();
  await button(page, '选择设备').click();
  await page.getByRole('heading', { name: '切换设备' }).waitFor();

  await page.goto(home);
  await button(page, /晓禾的工作电脑/).click();
  await picker(page).waitFor({ state: 'detached' });
  await untilKept(page, '"deviceId":"pc-studio"');
  await page.reload();
  await openProfile(page);
  await page.getByText('晓禾的工作电脑').waitFor();

  await button(page, '切换设备').click();
  await page.getByRole('heading', { name: '切换设备' }).waitFor();
  await page.goBack();
  await page.getByRole('heading', { name: '切换设备' }).waitFor({ state: 'detached' });
  expect(page.url()).toBe(`${home}profile`);

  // The second tap of a double tap falls on the back button of the page beneath.
  await button(page, '账单').click();
  await button(page, '返回').dblclick();
  await button(page, '退出登录').click();
  await button(page, '退出').click();
  await signIn(page, '13800138002');
  await page.getByText('Mara Lindqvist').waitFor();
  expect(await page.getByText('晓禾').count()).toBe(0);
});

it('signs in and out on all pages of the browser', async () => {
  const page = await open();
  const home = page.url();
  const other = await page.context().newPage();
  await other.goto(home);
  await signIn(page, '13800138001');
  await other.getByText('林晓禾').waitFor();
  await other.goto(`${home}messages/204977?nickname=Mara&conversation=person%3A204977`);
  await button(other, '更多操作').waitFor();
  // On a slow line the core is at work long before there is anything to see.
  const loading = await page.context().newPage();
  const last = await page.locator('body > script').last().getAttribute('src');
  let arrive = () => {};
  const arrived = new Promise<void>((resolve) => (arrive = resolve));
  await loading.route(`**${last}`, (route) => arrived.then(() => route.continue()));
  await loading.goto(home, { waitUntil: 'commit' });
  await loading.waitForTimeout(1000);
  await button(page, '退出登录').click();
  await button(page, '退出').click();
  // Its address has named a friend.
  await other.waitForURL(home);
  arrive();
  await loading.getByRole('textbox', { name: '手机号' }).waitFor();
  await signIn(other, '13800138002');
  await page.getByText('Mara Lindqvist').waitFor();
  expect(await page.getByText('林晓禾').count()).toBe(0);
});
