import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { askSandbox, button, here, hold, openAtHome, openHistory, untilKept } from './app';

async function home(): Promise<Page> {
  const page = await openAtHome();
  await button(page, '打开应用 泡茶计时').waitFor();
  return page;
}

async function leadTo(page: Page, name: string) {
  await openHistory(page);
  await button(page, name).click();
  // As it goes, it gives the focus back to the button that has opened it.
  await button(page, '关闭抽屉').waitFor({ state: 'detached' });
}

const tiles = (page: Page) =>
  page
    .getByRole('region', { name: '收藏应用区' })
    .getByRole('button')
    .evaluateAll((all) => all.map((tile) => tile.getAttribute('aria-label')));

it('puts an app that is held on the home page, where dragging it opens no history and outlasts the app', async () => {
  const page = await home();
  await leadTo(page, '打开应用桌面');
  await hold(button(page, /^打开应用 灯笼库存/), page.getByText('已收藏,已添加到首页'));
  await button(page, '返回').first().click();

  const middleOf = async (name: string) => {
    const { x, y, width, height } = (await button(page, name).boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
    return { x: x + width / 2, y: y + height / 2 };
  };
  const [from, to] = [await middleOf('打开应用 泡茶计时'), await middleOf('打开应用 灯笼库存')];
  const devtools = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: { x: number; y: number }[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', from);
  await button(page, '退出编辑').waitFor({ state: 'attached' });
  for (const part of [0.1, 0.4, 0.7, 1]) await touch('touchMove', { x: from.x + (to.x - from.x) * part, y: from.y });
  await touch('touchEnd');
  const swapped = ['打开应用 灯笼库存', '打开应用 泡茶计时'];
  await button(page, '编辑应用 泡茶计时').press('Escape');
  await expect.poll(() => tiles(page)).toEqual(swapped);
  await untilKept(page, '{"tea-timer":1,"lantern-stock":0}');
  await page.reload();
  await expect.poll(() => tiles(page)).toEqual(swapped);
  expect(await button(page, '关闭抽屉').count()).toBe(0);
});

it('shows what the last search has found, and installs it, also when the list of apps cannot be read just then; no stranger hears whose phone it is', async () => {
  const page = await home();
  await page.route(/market\/search\?q=(?!.)|market\/search\?q=Sea/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await route.continue();
  });
  await leadTo(page, '打开应用商店');
  await button(page, /^打开 /)
    .first()
    .waitFor();
  const search = page.getByRole('textbox', { name: '搜索应用市场…' });
  await search.fill('Sea');
  await search.press('Enter');
  await search.fill('Word');
  await search.press('Enter');
  const heal = here().world.faults.add({ path: '/agent/ext/list', answer: { status: 503 } });
  await button(page, '安装 Word Garden').click();
  await button(page, '安装中 Word Garden').waitFor();
  await page.getByText('应用已安装，但应用列表暂时无法读取').waitFor();
  heal();
  await button(page, '打开 Word Garden').waitFor();
  expect(await page.getByText(/Sea charts|应用列表暂时无法读取/).count()).toBe(0);

  const icons = (await (await askSandbox('GET', 'requests?path=icons')).json()) as readonly {
    readonly door: string;
    readonly headers: Readonly<Record<string, string>>;
  }[];
  const named = icons.filter(({ headers }) => headers['authorization'] !== undefined).map(({ door }) => door);
  expect([icons.some(({ door }) => door === 'elsewhere'), new Set(named)]).toEqual([true, new Set(['account'])]);
});

it('keeps the menu of an app in reach and quick, whatever strangers say there', async () => {
  const page = await openAtHome();
  const { faults } = here().world;
  const answer = (data: object) => ({ status: 200, body: JSON.stringify({ ok: true, data }) });
  const offer = { id: 'film-shelf', version: '1', tags: [], downloads: 0, visibility: 'public', iconUrl: '', installed: false };
  faults.add({
    path: '/market/detail',
    answer: answer({ ...offer, name: `影片${'名\n'.repeat(2000)}`, description: '长\n'.repeat(50_000) }),
  });
  const items = Array.from({ length: 5000 }, (_, at) => ({ score: 1, comment: `第 ${at} 条` }));
  faults.add({ path: '/ratings', answer: answer({ items }) });

  await page.getByText('lantern-shop').first().waitFor();
  await page.getByRole('textbox', { name: '消息输入框' }).fill('给我几个链接');
  await button(page, '发送').click();
  await page.getByRole('link', { name: '影片柜' }).click();
  await page.getByRole('heading', { name: /^影片名/ }).waitFor();
  // The menu may still be rising.
  for (const name of ['关闭应用菜单', '安装应用'])
    await expect.poll(async () => (await button(page, name).boundingBox())?.y).toBeLessThan(844);
  await page.getByText('评论', { exact: true }).click();
  await page.getByText('第 0 条').waitFor();
  expect(await page.getByText(/^第 \d+ 条$/).count()).toBeLessThan(100);
});
