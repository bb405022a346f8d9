import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { askSandbox, button, hold, openAtHome, openHistory, untilKept } from './app';

/** One dot. */
const photo = (name: string) => ({
  name,
  mimeType: 'image/png',
  buffer: Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64'),
});

async function atHome(): Promise<Page> {
  const page = await openAtHome();
  // A picked file waits for the road only so long.
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  return page;
}

async function send(page: Page, text: string) {
  await page.getByRole('textbox', { name: '消息输入框' }).fill(text);
  await button(page, '发送').click();
}

it('sends a photo that was picked, and shows it in its message', async () => {
  const page = await atHome();
  await button(page, '添加附件').click();
  const chooser = page.waitForEvent('filechooser');
  await button(page, '相册').click();
  await (await chooser).setFiles(photo('灯笼.png'));
  await button(page, '移除附件 灯笼.jpg').waitFor();
  await send(page, '照着改');
  const shown = button(page, '灯笼.jpg，短按查看大图，长按保存或分享');
  await expect.poll(() => shown.count()).toBe(1);
  await page.getByText('灯笼.jpg', { exact: true }).filter({ visible: true }).waitFor();
});

it('shows, enlarges and saves what an answer draws, also after a start that finds no road yet', async () => {
  const page = await atHome();
  await send(page, '画图表');
  const chart = button(page, '每周销量，短按查看大图，长按保存或分享');
  await page.getByText('还没有画：此会话没有对应记录，点击重试').waitFor();
  await chart.click();
  await button(page, '关闭大图').click();
  await hold(chart, button(page, '保存到相册'));
  const saved = page.waitForEvent('download');
  await button(page, '保存到相册').click();
  expect((await saved).suggestedFilename()).toMatch(/^orvo-img-image-\d+\.png$/);
  await page.getByText('已保存到相册').waitFor();
  await button(page, '好').click();
  await untilKept(page, '每周销量');
  await askSandbox('POST', 'faults', { path: '/mobile/devices', delayMs: 1000 });
  await page.reload();
  await chart.waitFor();
});

it('fetches nothing of a session that is only looked up, before the user asks for it', async () => {
  const page = await atHome();
  await openHistory(page);
  await page.getByRole('button', { name: /^按海拔给茶园上色/ }).click();
  const name = button(page, 'docs/茶园.png');
  await name.waitFor();
  expect(await page.getByRole('button', { name: /短按查看大图/ }).count()).toBe(0);
  await name.click();
  await page.getByRole('button', { name: /^docs\/茶园.png，短按/ }).waitFor();
});
