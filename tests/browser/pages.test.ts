import { expect, it } from 'vitest';
import { button, here, open, openAtHome, openProfile, placeOf, untilKept } from './app';

it('opens a page by its address, with the home page beneath it', async () => {
  const page = await open();
  const home = page.url();
  await page.goto(`${home}billing`);
  await page.getByRole('button', { name: '返回', exact: true }).dblclick();
  await page.getByText('手机是壳，电脑是脑').waitFor();
  expect(page.url()).toBe(home);
});

it('leads home from a mini app that was opened by its address, and from there away', async () => {
  const page = await openAtHome();
  await page.getByText('lantern-shop').first().waitFor();
  const home = page.url();
  await page.goto(`${home}billing`);
  await page.goto(`${home}app-view/tea-timer`);
  const name = page.getByRole('heading', { name: '泡茶计时' });
  await name.waitFor();
  const leave = async () => {
    await page.goBack();
    await name.waitFor({ state: 'hidden' });
    await expect.poll(() => page.url()).toBe(home);
  };
  await leave();
  await page.goForward();
  await name.waitFor();
  await leave();
  await page.goBack();
  await expect.poll(() => page.url()).toBe(`${home}billing`);
});

it('takes a double tap for one: what it opens stays open, and nothing there is pressed', async () => {
  const page = await openAtHome();
  /** The second tap comes as soon as something else lies under the finger. */
  const tapTwice = (name: string | RegExp) =>
    button(page, name).evaluate(async (target) => {
      const { left, top, width, height } = target.getBoundingClientRect();
      const tap = () =>
        document.elementFromPoint(left + width / 2, top + height / 2)?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
      tap();
      while (document.querySelector('[aria-modal=true]') === null) await new Promise(requestAnimationFrame);
      tap();
    });
  await button(page, /^定时任务，5 条/).waitFor();
  await tapTwice(/^定时任务/);
  await button(page, /每天早上看订单/).click();
  await page.getByText('下次打火').waitFor();
  await page.keyboard.press('Escape');

  await openProfile(page);
  const first = button(page, '删除已上报的连接遥测');
  await first.click();
  const place = await placeOf(button(page, '删除'));
  await button(page, '取消').click();
  // Where the dialog's answer will stand.
  await page.mouse.move(195, 400);
  await page.mouse.wheel(0, (await placeOf(first)) - place);
  await placeOf(first);
  await tapTwice('删除已上报的连接遥测');
  await button(page, '取消').click();
  expect(here().world.log.find({ method: 'DELETE' })).toEqual([]);
});

it('leads back from an address that it does not know', async () => {
  const page = await open();
  const home = page.url();
  await page.goto(`${home}nowhere/at/all`);
  await page.getByText('返回会话页').click();
  await page.getByText('手机是壳，电脑是脑').waitFor();
  expect(page.url()).toBe(home);
});

it('opens what a link leads to by keyboard, and by a double tap', async () => {
  const page = await open();
  await page.getByRole('link', { name: '《用户协议》' }).press('Enter');
  await page.getByRole('button', { name: '好' }).press('Enter');
  const reset = page.getByRole('link', { name: '设置 / 忘记密码' });
  const title = page.getByRole('heading', { name: '设置 / 重置密码' });
  await reset.press('Enter');
  await title.waitFor();
  await page.getByRole('button', { name: '返回登录' }).press('Enter');
  // The way back lies where the link was.
  await reset.dblclick();
  expect(await title.count()).toBe(1);
});

it('keeps the button above the keyboard', async () => {
  const page = await open();
  await page.getByLabel('密码', { exact: true }).click();
  // What a phone's browser does when its keyboard comes up.
  await page.setViewportSize({ width: 390, height: 500 });
  const button = page.getByRole('button', { name: '登录', exact: true });
  await expect.poll(async () => ((await button.boundingBox())?.y ?? 999) + 52).toBeLessThan(500);
});

it('begins in the theme that was chosen, not in another one first', async () => {
  const page = await openAtHome();
  await openProfile(page);
  await page.getByRole('radio', { name: '浅色' }).click();
  await untilKept(page, '"appearance":"light"');
  const watch = `colors = new Set(); (function look() {
    const title = document.querySelector('#root h1');
    if (title) colors.add(getComputedStyle(title).color);
    requestAnimationFrame(look);
  })()`;
  await page.route('**/settings.js', (route) => route.fulfill({ contentType: 'text/javascript', body: watch }));
  await page.reload();
  await page.getByRole('heading').first().waitFor();
  await page.waitForTimeout(300);
  expect(await page.evaluate('[...colors]')).toHaveLength(1);
});

it('shows its sign before the host has said anything', async () => {
  const page = await open();
  let answer = () => {};
  await page.route('**/settings.js', async (route) => {
    await new Promise<void>((resolve) => (answer = resolve));
    await route.continue();
  });
  await page.reload({ waitUntil: 'commit' });
  await expect.poll(() => page.evaluate(() => performance.getEntriesByName('first-contentful-paint').length)).toBe(1);
  expect(await page.getByText('手机是壳，电脑是脑').count()).toBe(0);
  // After a second in words.
  await page.getByRole('status').getByText('正在打开 Orvo').waitFor();
  answer();
  await page.getByText('手机是壳，电脑是脑').waitFor();
});

it('opens at the second try when a script was lost on the way', async () => {
  const page = await open();
  await page.route('**/_expo/static/js/web/index-*.js', (route) => route.abort(), { times: 1 });
  await page.reload({ waitUntil: 'commit' });
  const again = page.getByRole('link', { name: '重新加载' });
  expect(await again.isVisible()).toBe(false);
  // Patience.
  await page.evaluate(() => {
    for (const animation of document.getAnimations()) animation.finish();
  });
  await again.click();
  await page.getByText('手机是壳，电脑是脑').waitFor();
});

it('says that it cannot start, and starts when it can', async () => {
  const page = await open();
  await page.route('**/settings.js', (route) =>
    route.fulfill({ contentType: 'text/javascript', body: 'orvoSettings = { get environment() { throw Error("damaged"); } }' }),
  );
  await page.reload();
  await page.getByText('暂时无法打开 Orvo').waitFor();
  await page.unroute('**/settings.js');
  await page.getByRole('button', { name: '重新加载' }).click();
  await page.getByText('手机是壳，电脑是脑').waitFor();
  expect(await page.getByText('暂时无法打开 Orvo').count()).toBe(0);
});

it('goes on with the next build where the host has lost a page of this one', async () => {
  const page = await open();
  await page.getByText('手机是壳，电脑是脑').waitFor();
  let isNext = false;
  await page.route('**/_expo/static/**', (route) => (isNext ? route.continue() : route.fulfill({ status: 404 })));
  await page.route(here().addressOf('orvo'), async (route) => {
    isNext = true;
    await route.fulfill({ body: '<script src="/_expo/static/js/web/index-next.js"></script>' });
  });
  await page.evaluate(() => {
    history.pushState(null, '', '/billing');
    dispatchEvent(new PopStateEvent('popstate'));
  });
  await page.getByText('登录后查看积分账单').waitFor();
  expect(new URL(page.url()).pathname).toBe('/billing');
});

it('says that saved data cannot be read, and goes on when it can', async () => {
  const page = await open();
  const damage = 'healthy = IDBFactory.prototype.open; IDBFactory.prototype.open = () => { throw Error("damaged"); }';
  await page.route('**/settings.js', (route) => route.fulfill({ contentType: 'text/javascript', body: damage }));
  await page.reload();
  const readAgain = page.getByRole('button', { name: '重新读取本地数据' });
  await readAgain.waitFor();
  // The app tries again by itself for a while, and may just do so.
  await page.waitForTimeout(2000);
  await page.evaluate(`IDBFactory.prototype.open = healthy; document.querySelector('[aria-label="重新读取本地数据"]').click()`);
  await page.getByText('手机是壳，电脑是脑').waitFor();
  expect(await readAgain.count()).toBe(0);
});
