import { expect, it } from 'vitest';
import { here, inFocus, openAtHome, tabTo } from './app';

it('has everything answered that an assistant may ask, by thumb and by keyboard', async () => {
  const page = await openAtHome();
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  const composer = page.getByLabel('消息输入框');
  await composer.pressSequentially('每一种问题');
  await page.getByRole('button', { name: /^发送/ }).click();
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  const asks = (title: string) => page.getByRole('alertdialog').getByText(title, { exact: true }).first().waitFor();

  await page.waitForURL(/conversation\/ses/);

  // Whoever is typing into the composer does not answer with the next key.
  await composer.last().focus();
  await asks('删除 tmp/ 里的 2,310 个文件');
  await expect.poll(() => inFocus(page)).toBe('删除 tmp/ 里的 2,310 个文件');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Space');
  await page.keyboard.press('Escape');
  await press('本次允许');
  await asks('发布到正式环境');
  await tabTo(page, '展开全部');
  await page.keyboard.press('Enter');
  await asks('收起');
  // What nobody can have read yet takes no press, and no focus.
  await page.getByRole('button', { name: '本会话内都允许', disabled: false }).waitFor();
  await tabTo(page, '本会话内都允许');
  await page.keyboard.press('Space');
  await asks('一次下载 17 张图片');
  await press('本次允许');

  await asks('用哪一个分支发布？');
  await tabTo(page, 'next');
  await page.keyboard.press('Space');
  await page.getByRole('button', { name: '提交答案', disabled: false }).waitFor();
  await tabTo(page, '提交答案');
  await page.keyboard.press('Enter');
  await asks('哪些页面一起更新？');
  await page.getByRole('checkbox', { name: '购物车' }).click();
  await page.getByRole('checkbox', { name: '首页' }).click();
  await press('确定（2）');
  await asks('给这次发布起个名字');
  await tabTo(page, '给这次发布起个名字 其他答案');
  // The keyboard of a phone takes its part of the window.
  const whole = { width: 390, height: 844 };
  await page.setViewportSize({ ...whole, height: 500 });
  const bottomOf = async (name: string) => {
    const { y = 999, height = 0 } = (await page.getByRole('button', { name, exact: true }).boundingBox()) ?? {};
    return y + height;
  };
  await expect.poll(() => bottomOf('跳过')).toBeLessThan(500);
  await page.keyboard.type('春天');
  await press('提交答案');
  await page.setViewportSize(whole);
  await asks('什么时候上线？');
  await page.getByRole('radio', { name: /今晚十点/ }).click();
  await press('提交答案');

  await asks('收件人 *');
  await press('提交答案');
  // The first field with a fault takes what is typed next.
  await asks('Required');
  await page.keyboard.type('晓禾');
  await press('提交答案');
  await expect.poll(() => inFocus(page)).toContain('灯面');
  await tabTo(page, '灯面 请选择');
  await page.keyboard.press('Enter');
  await tabTo(page, '绢面');
  await page.keyboard.press('Enter');
  await press('提交答案');

  await asks('订单确认');
  await page.getByRole('img', { name: '灯笼示意图' }).waitFor();
  await page.getByRole('img', { name: '色样' }).last().waitFor();
  expect(await page.getByRole('alertdialog').locator('svg rect').count()).toBe(0);
  await press('跳过');

  // The last one answers itself after five seconds.
  await page.getByText('问完了，谢谢！').waitFor();
  await expect.poll(() => page.getByRole('alertdialog').count()).toBe(0);
  for (const row of ['已允许 bash', '已允许 deploy', '已回答 · next', '已回答 · 春天']) await page.getByText(row).last().waitFor();

  // The focus goes back to where it was.
  const { pace } = here().world;
  pace.speed = 0;
  await composer.last().fill('删除缓存');
  await page.getByRole('button', { name: /^发送/ }).last().click();
  await expect.poll(() => composer.last().inputValue()).toBe('');
  await composer.last().focus();
  pace.speed = 1;
  await asks('删除 tmp/ 里的 2,310 个文件');
  await press('拒绝');
  await expect.poll(() => inFocus(page)).toBe('消息输入框');

  // Also from what is done with a message, one sheet after the other.
  await page.getByRole('status', { name: /^生成中/ }).waitFor({ state: 'detached' });
  await page.getByRole('button', { name: '消息操作' }).last().press('Enter');
  await tabTo(page, '选择文字');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: '复制全部' }).waitFor();
  await expect.poll(() => inFocus(page)).toBe('选择文字');
  await page.keyboard.press('Escape');
  await expect.poll(() => inFocus(page)).toBe('消息操作');
});
