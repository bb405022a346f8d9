import { expect, it } from 'vitest';
import { open, openHistory, signIn, untilKept } from './app';

it('shows after a reload without a network what was there before', async () => {
  const page = await open();
  const { origin } = new URL(page.url());
  await signIn(page, '13800138001');
  await page.getByRole('button', { name: /晓禾的工作电脑/ }).click();
  await openHistory(page);
  await page.getByText('整理下载文件夹').click();
  const prompt = page.getByText('下载文件夹乱成一团，帮我整理一下。');
  await prompt.waitFor();
  await untilKept(page, '下载文件夹乱成一团');
  await untilKept(page, '泡茶计时');

  await page.route(
    (url) => url.origin !== origin,
    (route) => route.abort(),
  );
  await page.reload();
  await prompt.waitFor();
  await page.getByText('内容可看，点此重新连接').waitFor();
  await page.goto(origin);
  await page.getByRole('button', { name: '打开应用 泡茶计时' }).locator('img').waitFor({ state: 'attached' });
  await openHistory(page);
  expect(await page.getByText('running').count()).toBe(0);
  // One that was never read says so.
  await page.getByText('商品图片换成哪种格式').click();
  await page.getByText('手机里还没有这个会话的内容').waitFor();
});
