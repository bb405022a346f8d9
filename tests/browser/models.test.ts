import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { askSandbox, here, openAtHome, openHistory } from './app';

/** The name that stands on the page in front. */
const modelOn = (page: Page) =>
  page
    .getByLabel(/^当前模型/)
    .last()
    .innerText();

async function choose(page: Page, search: string, label: string) {
  await page
    .getByLabel(/^当前模型/)
    .last()
    .click();
  await page.getByLabel('搜索模型…').fill(search);
  await page.getByRole('button', { name: `切换到 ${label}`, exact: true }).click();
}

it('changes the model of the next session, and of one that exists; a refusal brings the old one back and says why', async () => {
  const page = await openAtHome();
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  await page.getByLabel(/^当前模型/).click();
  await page.getByRole('slider').press('ArrowLeft');
  await page.getByRole('slider', { name: '推理强度，当前 medium' }).waitFor();
  // While the sheet fades in it does not listen to the key.
  const closeSheet = async () => {
    await page.keyboard.press('Escape');
    return page.getByRole('slider').count();
  };
  await expect.poll(closeSheet).toBe(0);
  await choose(page, 'MAX', '瀚海 Max');
  await page.getByLabel(/^当前模型 hanhai-max/).waitFor();
  await choose(page, 'tidewater', 'Tidewater 3');
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();

  await openHistory(page);
  await page.getByText('给灯笼写商品文案').first().click();
  await page.waitForURL(/conversation\/ses/);
  // The next session's chip stays mounted beneath, with the same name.
  await expect.poll(() => page.getByLabel(/^当前模型/).count()).toBe(2);
  expect(await modelOn(page)).toBe('tidewater-3');
  await choose(page, 'lite', '瀚海 Lite');
  await expect.poll(() => modelOn(page)).toBe('hanhai-lite');
  // It stands there before the computer has it, and only the next one is refused.
  const { sessions } = here().world.computer('pc-studio').engine;
  const atComputer = () => sessions.all().find(({ title }) => title === '给灯笼写商品文案')?.model.modelId;
  await expect.poll(atComputer).toBe('hanhai-lite');
  await askSandbox('POST', 'faults', { path: '/model', method: 'POST', times: 1, answer: { status: 409, body: 'busy' } });
  await choose(page, 'swift', 'Tidewater 3 Swift');
  await page.getByText('请求失败：409 busy').waitFor();
  await expect.poll(() => modelOn(page)).toBe('hanhai-lite');
});
