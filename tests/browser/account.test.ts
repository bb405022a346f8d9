import { expect, it } from 'vitest';
import { askSandbox, button, open, untilKept } from './app';

const PHONE = '13900139000';

interface Seen {
  readonly messages: readonly { readonly phone: string; readonly code: string }[];
  readonly orders: readonly { readonly status: string; readonly qrCodeUrl: string }[];
}
const seen = async () => (await (await askSandbox('GET', 'state')).json()) as Seen;
const newestCode = async () => (await seen()).messages.find(({ phone }) => phone === PHONE)?.code ?? '';

it('buys credits, keeps what was chosen, and ends the account only when the user has read what that means', async () => {
  const page = await open();
  const home = page.url();
  await page.getByRole('tab', { name: '验证码登录' }).click();
  await page.getByRole('textbox', { name: '手机号' }).fill(PHONE);
  await page.getByRole('checkbox').press('Space');
  await button(page, '获取验证码').click();
  await page.getByText(/^验证码已发送至/).waitFor();
  await page.getByRole('textbox', { name: '6 位短信验证码' }).fill(await newestCode());
  await page.getByRole('tablist').waitFor({ state: 'detached' });

  await page.goto(`${home}recharge`);
  await button(page, '查询已有订单').click();
  await page.getByRole('textbox', { name: '原订单号' }).fill('no such order');
  await button(page, '查询原单状态').click();
  await page.getByText('订单信息与当前账号不匹配').waitFor();
  await page.getByRole('radio', { name: /^常用包/ }).click();
  await button(page, '立即支付 · ¥30.00').dblclick();
  await page.getByRole('img', { name: '支付二维码' }).waitFor();
  const [order, ...others] = (await seen()).orders.filter(({ status }) => status === 'pending');
  expect(others).toEqual([]);
  await fetch(order?.qrCodeUrl ?? '');
  await page.getByText('+315 积分已到账').waitFor();

  await page.goto(`${home}profile`);
  const sound = page.getByRole('switch', { name: '提示音开关' });
  await sound.click();
  await button(page, /^音色/).click();
  await button(page, '铃铛，点击试听').click();
  await button(page, '音色，当前铃铛，点击选择并试听').waitFor();
  await untilKept(page, 'bell');
  await page.reload();
  await button(page, '音色，当前铃铛，点击选择并试听').waitFor();
  await expect.poll(() => sound.isChecked()).toBe(true);

  await button(page, '注销账号').click();
  await button(page, '发送验证码').click();
  await page.getByText('验证码已发送，请查收短信').waitFor();
  const code = page.getByRole('textbox', { name: '短信验证码' });
  const sent = await newestCode();
  await code.fill(sent === '000000' ? '000001' : '000000');
  await button(page, '确认注销').click();
  await page.getByText('验证码不正确，请核对后重试。').waitFor();
  await code.fill(sent);
  await button(page, '确认注销').click();
  await page.getByText('注销申请已提交').waitFor();
  expect(await button(page, '退出登录').count()).toBe(1);
  await button(page, '知道了').click();
  await page.getByRole('textbox', { name: '手机号' }).waitFor();
});
