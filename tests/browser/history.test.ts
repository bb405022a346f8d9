import { expect, it } from 'vitest';
import { here, hold, openAtHome, openHistory, untilKept } from './app';

it('finds an earlier session, renames it and opens it, though the phone has kept nothing of it', async () => {
  const page = await openAtHome();
  // The browser's own button closes the drawer, also on the first page of all.
  await page.getByRole('button', { name: '打开历史会话抽屉' }).click();
  await page.getByRole('tab', { name: '按工作区' }).waitFor();
  await page.goBack();
  await page.getByRole('button', { name: '关闭抽屉' }).waitFor({ state: 'detached' });
  // Rows that are drawn later do not push away what stands below all of them.
  const above = page.waitForFunction(() => {
    const names = Array.from(document.querySelectorAll('[role=dialog] button'), (one) => one.getAttribute('aria-label'));
    return names[names.indexOf('加载更多历史会话') - 1];
  });
  // The second tap of a double tap falls beside the drawer.
  await page.getByRole('button', { name: '打开历史会话抽屉' }).dblclick();
  expect(await (await above).jsonValue()).toMatch(/^图表目录写得太长了，/);
  // Nothing of the drawer lies over what it has to tell.
  here().world.faults.add({ path: '/workspace/meta', answer: { status: 502 }, times: 1 });
  await page.getByRole('button', { name: /^工作区 lantern-shop/ }).click();
  await page.getByText('操作失败').click();
  await page.getByRole('button', { name: '关闭', exact: true }).click();
  // Only the next page: that the list itself cannot be read would stand above it.
  const mend = here().world.faults.add({ path: 'cursor=', answer: { status: 502 } });
  await page.getByRole('button', { name: '加载更多历史会话' }).click();
  await page.getByText('更多历史暂时无法加载').waitFor();
  mend();
  // One of the oldest, far beyond what is listed.
  await page.getByRole('textbox', { name: '搜索历史会话…' }).fill('问卷附录翻译');
  await page.getByRole('button', { name: /^问卷附录翻译成英文，/ }).waitFor();
  await page.getByRole('textbox', { name: '搜索历史会话…' }).fill('海拔');
  await page.getByRole('tab', { name: '按工作区' }).waitFor({ state: 'detached' });
  // The finger that has opened the menu is lifted above it.
  const row = (await page.getByRole('button', { name: /^按海拔给茶园上色/ }).boundingBox()) ?? { x: 0, y: 0 };
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: row.x + 40, y: row.y + 20 }] });
  await page.getByRole('button', { name: '改名' }).waitFor();
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await page.getByRole('button', { name: '改名' }).click();
  await page.getByRole('textbox', { name: '会话标题' }).fill('按海拔上色');
  await page.getByRole('button', { name: '保存' }).click();
  await page.getByRole('dialog', { name: '重命名会话' }).waitFor({ state: 'detached' });

  await page.getByRole('button', { name: /^按海拔上色，/ }).click();
  await page.getByText('低的嫩绿，高的墨绿').waitFor();
  expect(page.url()).toContain('history=1');
  await page.getByRole('button', { name: '关闭抽屉' }).waitFor({ state: 'detached' });

  // What the drawer leads to lies over the session, not in its place.
  await page.getByRole('button', { name: '打开历史会话抽屉' }).click();
  await page.getByRole('button', { name: '打开我的页面' }).click();
  await page.getByRole('heading', { name: '我的' }).waitFor();
  await page.getByRole('button', { name: '导出会话并分享，按海拔上色' }).waitFor();
  await page.getByRole('button', { name: '返回' }).click();
  await page.getByText('低的嫩绿，高的墨绿').waitFor();
});

it('opens, continues and deletes a session that the list does not reach, whatever workspace was chosen since', async () => {
  const page = await openAtHome();
  const openDrawer = () => page.getByRole('button', { name: '打开历史会话抽屉' }).click();
  const title = '图表目录翻译成英文';
  const inHistory = page.getByRole('button', { name: new RegExp(`^${title} · `) });
  await openDrawer();
  await page.getByRole('button', { name: '同步最近 20 个工作会话' }).click();
  await inHistory.click();
  await page.getByText(/^英文版放在 图表/).waitFor();
  await here().world.computer('pc-studio').otherDevice.chooseWorkspace('/Users/xiaohe/code/tea-map');
  await page.reload();
  await page.getByRole('textbox', { name: '消息输入框' }).fill('再短一点');
  await page.getByRole('button', { name: '发送' }).click();
  await page.getByText('「再短一点」完成了').waitFor();
  expect(page.url()).toContain('history=1');

  // Of what the phone has kept whole it does not show the beginnings first.
  await untilKept(page, '「再短一点」完成了');
  await page.goto(new URL('/', page.url()).href);
  await openDrawer();
  const first = page.waitForFunction(() =>
    Array.from(document.querySelectorAll('main'), ({ textContent }) => textContent).find((text) => text.includes('英文版放在')),
  );
  await inHistory.click();
  expect(await (await first).jsonValue()).toContain('本轮耗时');

  await openDrawer();
  await page.getByRole('button', { name: '同步最近 20 个工作会话' }).click();
  await inHistory.waitFor();
  await page.getByRole('textbox', { name: '搜索历史会话…' }).fill(title);
  await page.getByRole('tab', { name: '按工作区' }).waitFor({ state: 'detached' });
  await hold(page.getByRole('button', { name: new RegExp(`^${title}，`) }), page.getByRole('button', { name: '改名' }));
  await page.getByRole('button', { name: '删除', exact: true }).click();
  await page.getByRole('button', { name: '删除', exact: true }).click();
  await page.getByText('没有匹配的历史会话').waitFor();
  expect(await inHistory.count()).toBe(0);
  await page.getByRole('button', { name: '关闭抽屉' }).click();
  await page.getByText('电脑上没有这个会话。').waitFor();
});

it('shows several sessions at once on a phone held sideways, and takes all of a search', async () => {
  const page = await openAtHome();
  await page.setViewportSize({ width: 740, height: 340 });
  await openHistory(page);
  const search = page.getByRole('textbox', { name: '搜索历史会话…' });
  await search.click();
  await page.keyboard.type('海拔');
  await page.getByRole('button', { name: /^按海拔给茶园上色/ }).waitFor();
  // The rows have changed around the field.
  await page.keyboard.type('曲线');
  await expect.poll(() => search.inputValue()).toBe('海拔曲线');
  await search.fill('');
  await page.getByRole('tab', { name: '按工作区' }).waitFor();
  const inReach = () =>
    page.getByRole('button', { name: /单元测试/ }).evaluateAll(
      (rows) =>
        rows.filter((row) => {
          const { left, top, height } = row.getBoundingClientRect();
          return row.contains(document.elementFromPoint(left + 40, top + height / 2));
        }).length,
    );
  await page.mouse.move(100, 200);
  await page.mouse.wheel(0, 400);
  await expect.poll(inReach).toBeGreaterThan(2);
});
