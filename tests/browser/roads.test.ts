import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { askSandbox, openAtHome, openHistory, openProfile, setOffline } from './app';

const COMPUTER = 'pc-studio';
const doorsOf = async (path: string): Promise<readonly string[]> => {
  const reply = await askSandbox('GET', `requests?computer=${COMPUTER}&path=${path}`);
  return [...new Set(((await reply.json()) as readonly { readonly door: string }[]).map(({ door }) => door))];
};

/** Waits until the user's page names the road. */
async function arrive(page: Page, road: string) {
  await openProfile(page);
  await page.getByText(`${road} · 事实已就绪`).first().waitFor();
  await page.goBack();
}

it('talks to the computer over the network at home, and directly from elsewhere', async () => {
  const page = await openAtHome();
  await arrive(page, '局域网直连');

  await askSandbox('POST', `switches/${COMPUTER}-lan`);
  await setOffline(true);
  await setOffline(false);
  await arrive(page, 'P2P 直连');
  await askSandbox('DELETE', 'requests');
  await openHistory(page);
  await page.getByText('按海拔给茶园上色').click();
  await page.getByText('低的嫩绿，高的墨绿').waitFor();
  expect(await doorsOf('mobile-window')).toEqual(['channel']);
  await page.getByRole('textbox', { name: '消息输入框' }).fill('再给图例加上海拔');
  await page.getByRole('button', { name: /^发送/ }).click();
  await page.getByText('再给图例加上海拔').last().waitFor();
  await expect.poll(() => doorsOf('/prompt')).toEqual(['channel']);

  await page.goBack();
  await askSandbox('POST', `switches/${COMPUTER}-relay`);
  await arrive(page, '加速中继');
});
