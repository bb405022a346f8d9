import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { askSandbox, button, here, open, openHistory, placeOf, signIn } from './app';

/** Another device of the user's does something with the newest session. */
const elsewhere = (what: 'rename' | 'prompt' | 'delete') => askSandbox('POST', `switches/pc-nordlicht-${what}`);

/** A new session on Mara's computer, whose assistant answers at that speed. */
async function begin(text: string, speed: number): Promise<Page> {
  const page = await open();
  await signIn(page, '13800138002');
  await page.getByRole('button', { name: /Mara's Studio/ }).click();
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  here().world.pace.speed = speed;
  await say(page, text);
  await page.waitForURL(/conversation\/ses/);
  return page;
}

async function say(page: Page, text: string) {
  await page.getByRole('textbox', { name: '消息输入框' }).fill(text);
  await button(page, '发送').click();
}

it('shows at once what happens to a session on other devices', async () => {
  const page = await begin('long essay', 0.3);
  const answer = page.getByText(/第 \d+ 步/);
  await answer.first().waitFor();
  const before = await answer.count();
  here().world.pace.speed = 1;
  await expect.poll(() => answer.count()).toBeGreaterThan(before);
  await elsewhere('rename');
  await page.getByText('在另一台设备上改的名字').waitFor();
  await elsewhere('prompt');
  await page.getByText('继续，并告诉我结果').first().waitFor();
  await elsewhere('delete');
  await page.getByText('继续，并告诉我结果').first().waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '返回', exact: true }).click();
  await openHistory(page);
  await page.getByText('Tests for the tide chart').waitFor();
  expect(await page.getByText('在另一台设备上改的名字').count()).toBe(0);
});

it('has the newest end in sight after every turn, and leaves alone who reads further up', async () => {
  const page = await begin('fix the typo', 3);
  const ends = page.getByText(/^本轮耗时/);
  for (const [turn, next] of ['rename it', undefined].entries()) {
    await expect.poll(() => ends.count()).toBe(turn + 1);
    expect(await placeOf(ends.last())).toBeLessThan(760);
    expect(await button(page, '回到底部').count()).toBe(0);
    if (next !== undefined) await say(page, next);
  }
  await page.mouse.move(200, 400);
  await page.mouse.wheel(0, -500);
  await button(page, '回到底部').waitFor();
  const read = page.getByText('rename it', { exact: true }).last();
  const place = await placeOf(read);
  await elsewhere('prompt');
  await expect.poll(() => ends.count()).toBe(3);
  expect(await placeOf(read)).toBe(place);
  // Also who comes back from another page.
  await button(page, '添加附件').click();
  await page.getByRole('link', { name: '流量池' }).click();
  await page.getByRole('heading', { name: '流量池' }).waitFor();
  await button(page, '返回').click();
  expect(await placeOf(read)).toBe(place);
  await page.waitForTimeout(1000);
  expect(await placeOf(read)).toBe(place);
  await button(page, '回到底部').click();
  await page.getByText('继续，并告诉我结果').last().waitFor();
  await button(page, '回到底部').waitFor({ state: 'detached' });
});

it('holds still below a finger while an answer grows', async () => {
  const page = await begin('long essay', 0.3);
  const growing = page.getByText('第 5 步');
  await growing.waitFor();
  const { x, y } = (await growing.boundingBox()) ?? { x: 0, y: 0 };
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 10, y: y + 10 }] });
  await button(page, '选择文字').waitFor();
  here().world.pace.speed = 10;
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await button(page, '复制').click();
  expect(await placeOf(page.getByText(/^本轮耗时/))).toBeLessThan(760);
});
