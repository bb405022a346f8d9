import { expect, it, onTestFinished, vi } from 'vitest';
import { button, here, openAtHome, openHistory, openProfile } from './app';

it('does the main things where computers and services say in their own way what is left open', async () => {
  vi.stubEnv('SANDBOX_DIALECT', 'second');
  onTestFinished(() => void vi.unstubAllEnvs());
  const page = await openAtHome();
  expect(here().world.dialect.isSecond).toBe(true);

  // The answer repeats the first letters of what was asked.
  const answered = page.getByText(/给灯笼写一句话/).nth(1);
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  await page.getByLabel('消息输入框').fill('给灯笼写一句话');
  await button(page, '发送').click();
  await page.waitForURL(/conversation\/ses/);
  await answered.waitFor();
  // Also by its address, whatever signs that has.
  await page.reload();
  await answered.waitFor();

  await button(page, '返回').click();
  await openHistory(page);
  await page.getByText('结账按钮被键盘挡住').click();
  await page.getByText('也改好了。').waitFor();
  await button(page, '返回').click();

  await openProfile(page);
  await page.getByText('积分用于全部 AI 调用').waitFor();
  await button(page, '瀚海，API 密钥池').click();
  await page.getByText('家里').first().waitFor();
  await page.goto(here().addressOf('orvo'));

  await page.getByRole('button', { name: /^好友通知/ }).click();
  await page.getByRole('tab', { name: '好友', exact: true }).click();
  await page.getByRole('group', { name: /Mara Lindqvist/ }).waitFor();
  await page.getByRole('tab', { name: '消息' }).click();
  await page.getByRole('button', { name: /^老周（木工）/ }).click();
  await page.getByRole('textbox', { name: '发送消息…' }).waitFor();
  await page.getByText('好，先做三个样品，周末我去取。').waitFor();
});
