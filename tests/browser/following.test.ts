import { expect, it } from 'vitest';
import { askSandbox, open, openHistory, signIn } from './app';

/** Another device of the user's does something with the newest session. */
const elsewhere = (what: 'rename' | 'prompt' | 'delete') => askSandbox('POST', `switches/pc-nordlicht-${what}`);

it('shows at once what happens to a session on other devices', async () => {
  const page = await open();
  await signIn(page, '13800138002');
  await page.getByRole('button', { name: /Mara's Studio/ }).click();
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  await page.getByLabel('消息输入框').pressSequentially('long essay');
  await page.getByRole('button', { name: '发送', exact: true }).click();
  await page.waitForURL(/conversation\/ses_/);

  const answer = page.getByText(/第 \d+ 步/);
  await answer.first().waitFor();
  const before = await answer.count();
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
