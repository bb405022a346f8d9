import { expect, it } from 'vitest';
import { here, openAtHome, openHistory } from './app';

it('sends, follows the answer, takes back what waits, and stops; markup in a message is text', async () => {
  const page = await openAtHome();
  const { world } = here();
  await openHistory(page);
  await page.getByText('结账按钮被键盘挡住').click();
  const send = async (text: string) => {
    await page.getByRole('textbox', { name: '消息输入框' }).fill(text);
    await page.getByRole('button', { name: /^发送/ }).click();
  };
  const running = page.getByRole('status', { name: /生成中/ });

  // The answer repeats the first letters of an English prompt.
  const hostile = '<img src=x onerror=a()>';
  world.pace.speed = 0;
  await send(hostile);
  await running.waitFor();
  world.pace.speed = 10;
  await page.getByText(`Done: “${hostile}”`).waitFor();
  await running.waitFor({ state: 'detached' });
  expect(await page.locator('img[src="x"]').count()).toBe(0);

  // The assistant reads what waits as soon as its helpers are done.
  world.pace.speed = 0.1;
  await send('一起查一下');
  await page.getByText('资料员').waitFor();
  world.pace.speed = 0;
  await send('这句不算');
  await page.getByRole('button', { name: '请求电脑撤回', exact: true }).click();
  await page.getByRole('button', { name: '确认请求电脑撤回' }).click();
  await page.getByText('这句不算', { exact: true }).waitFor({ state: 'detached' });
  world.faults.add({ path: '/abort', times: 1, answer: { status: 502, body: '' } });
  await page.getByRole('button', { name: '停止生成' }).click();
  await page.getByText('停止生成失败').waitFor();
  world.pace.speed = 1;
  await page.getByRole('button', { name: '停止生成', exact: true }).click();
  await running.waitFor({ state: 'detached' });
  expect(await page.getByText('两边都有结果了').count()).toBe(0);
});
