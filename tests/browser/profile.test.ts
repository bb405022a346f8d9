import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { askSandbox, button, here, kept, open, openProfile, pressUntil, signIn, untilKept } from './app';

const SECRET = 'hh-the-users-own-secret';

async function atHome(computer = /晓禾的工作电脑/): Promise<Page> {
  const page = await open();
  await signIn(page, '13800138001');
  await button(page, computer).click();
  await button(page, /^定时任务，5 条/).waitFor();
  return page;
}

it('brings a key to the computer once, though its answer comes too late, and keeps none of it', async () => {
  const page = await atHome();
  await openProfile(page);
  await button(page, '瀚海，API 密钥池').click();
  // What is read moves the form down.
  await page.getByRole('group', { name: '家里' }).waitFor();
  const key = page.getByRole('textbox', { name: /^粘贴 API Key/ });
  await key.fill('$HOME');
  await pressUntil(button(page, '添加'), page.getByText('API Key 不能为空，须为单行且不以 $ 或 ! 开头'));

  // A lost one would not do: on a line that breaks, Chromium itself sends the request again.
  await askSandbox('POST', 'faults', { path: 'apikey-pool', method: 'POST', times: 1, silent: true });
  await page.getByRole('textbox', { name: /^标签/ }).fill('备用');
  await key.fill(SECRET);
  await button(page, '添加').click();
  await page.getByRole('group', { name: '备用' }).waitFor();
  await expect.poll(() => key.inputValue()).toBe('');
  expect(await page.getByRole('group', { name: '备用' }).count()).toBe(1);
  await button(page, '添加').waitFor();
  expect(await kept(page)).not.toContain(SECRET);

  await page.getByRole('group', { name: '备用' }).getByRole('button', { name: '删除' }).click();
  await button(page, '删除').last().click();
  await expect.poll(() => page.getByRole('group', { name: '备用' }).count()).toBe(0);
});

it('waits for a slow gateway, takes one tick at a time, and forgets the gateway with its models', async () => {
  const page = await atHome();
  await openProfile(page);
  await button(page, '添加自定义提供商').click();
  await page.getByRole('textbox', { name: '名称' }).fill('工作室网关');
  await page.getByRole('textbox', { name: 'Base URL' }).fill('https://models.example/v1');
  await page.getByRole('textbox', { name: 'API Key', exact: true }).fill(SECRET);
  // Somebody on the way gives up sooner than the computer.
  const letGo = here().world.faults.add({ path: 'providers/custom', method: 'POST', times: 1, held: true, instead: { status: 504 } });
  await button(page, '保存').click();
  await button(page, '正在预览并保存…').waitFor();
  // Whoever closes the form meanwhile and opens it again finds it at work.
  await button(page, '添加自定义提供商').click();
  await expect.poll(() => button(page, '正在预览并保存…').count()).toBe(0);
  await button(page, '添加自定义提供商').click();
  await button(page, '正在预览并保存…').waitFor();
  letGo();
  await button(page, '工作室网关').click();
  await expect.poll(() => button(page, '添加自定义提供商').getAttribute('aria-expanded')).toBe('false');

  const boxes = page.getByRole('checkbox', { name: /，工作室网关/ });
  await expect.poll(() => boxes.count()).toBe(3);
  await askSandbox('POST', 'faults', { path: 'model-selection', method: 'PUT', delayMs: 400 });
  // Three presses before anything can be drawn.
  await boxes.evaluateAll((found) => {
    for (const box of found) (box as HTMLElement).click();
  });
  await page.getByText('2 / 3 已启用 · 自动保存').waitFor();
  expect(await boxes.first().isChecked()).toBe(false);
  expect(await page.getByText('正在读取模型选择…').count()).toBe(0);

  await button(page, '删除提供商').click();
  await button(page, '删除').last().click();
  await expect.poll(() => button(page, '工作室网关').count()).toBe(0);
  await button(page, /^默认模型/).click();
  await button(page, /^瀚海，2 个模型/).waitFor();
  expect(await button(page, /^工作室网关/).count()).toBe(0);
});

it('goes on with what it knows on the train, and the bell comes back with its number', async () => {
  const page = await atHome();
  const place = async () => (await page.getByRole('heading', { name: '新会话' }).boundingBox())?.x;
  const before = await place();
  await askSandbox('POST', 'switches/offline');
  await expect.poll(() => button(page, /^定时任务，/).count()).toBe(0);
  expect(await place()).toBe(before);
  await openProfile(page);
  await page.getByText('离线，显示上次读取的模型配置').waitFor();
  await button(page, /^Orvo 云模型，已连接，2 个模型/).waitFor();
  await button(page, '重试连接').click();
  await askSandbox('POST', 'switches/offline');
  await expect.poll(() => page.getByText('离线，显示上次读取的模型配置').count()).toBe(0);
  await button(page, '返回会话首页').click();
  await button(page, /^定时任务，5 条/).waitFor();
  expect(await place()).toBe(before);
});

it('shows developers how the link does once they have knocked, and hands the same text to the computer', async () => {
  const page = await atHome();
  await page.goto(new URL('/diagnostics', page.url()).href);
  await page.getByRole('heading', { name: '新会话' }).waitFor();
  await openProfile(page);
  await button(page, /^关于 Orvo Mobile/).click();
  for (let tap = 0; tap < 7; tap++) await button(page, /^版本/).click();
  await button(page, '好').click();
  await button(page, '关闭').click();
  await button(page, '诊断（开发者）').click();

  await button(page, '开始延迟测试 ×5').click();
  await page.getByText(/^均值 \d+ms/).waitFor();
  await button(page, '开始录制').click();
  await button(page, /^结束录制\([1-9]/).waitFor();
  await button(page, /^结束录制/).click();
  await button(page, 'PC 侧 SSE 出口对拍').click();
  await page.getByText(/^PC 出口/).waitFor();

  await button(page, '发送诊断到电脑').click();
  await button(page, '已发送到电脑 ✓').waitFor();
  const told = await (await askSandbox('GET', 'diagnostics/pc-studio')).text();
  expect(told).toMatch(/^构建: .*\n—— 状态快照（/);
  expect(told).toMatch(/—— 最近录制全文\(JSON\) ——\n\{"version":1/);

  await untilKept(page, 'RTT ×5 via');
  await page.reload();
  await page.getByText('实时状态').waitFor();
  // What happened before is still there.
  await page.getByText(/^RTT ×5 via/).waitFor();
  await page.getByText(/^daemon ext.sysapp 路由计量/).waitFor();
});
