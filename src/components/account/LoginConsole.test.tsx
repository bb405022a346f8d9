import { beforeEach, expect, it, vi } from 'vitest';
import { createPage } from '../../../tests/screens/page';
import { SampleCore } from '../../../tests/screens/sample-core';
import { createSampleStore } from '../../../tests/screens/sample-store';
import type { AccountClient } from '../../features/control-plane/clients/account-client';
import type { RuntimeActions } from '../../features/control-plane/runtime/actions';
import { LoginConsole } from './LoginConsole';

const page = createPage();

type Asked = 'sendLoginCode' | 'sendResetPasswordCode' | 'resetPassword';
let forms: { readonly [Name in Asked]: ReturnType<typeof vi.fn<(...args: Parameters<AccountClient[Name]>) => Promise<unknown>>> };
let store: ReturnType<typeof createSampleStore>;
const login = vi.fn<RuntimeActions['loginToAccount']>();
const loginByCode = vi.fn<RuntimeActions['loginToAccountByCode']>();

const open = (error: string | null = null) => {
  store = createSampleStore({ accountUser: null, error });
  store.setState({ loginToAccount: login, loginToAccountByCode: loginByCode });
  page.show(
    <SampleCore store={store} account={forms}>
      <LoginConsole />
    </SampleCore>,
  );
};
const agree = () => page.press('我已阅读并同意《用户协议》与《隐私政策》');
const alert = () => page.all('[aria-live]')[0];

beforeEach(() => {
  const confirm = () => vi.fn<() => Promise<{ ok: boolean }>>().mockResolvedValue({ ok: true });
  forms = { sendLoginCode: confirm(), sendResetPasswordCode: confirm(), resetPassword: confirm() };
  login.mockReset().mockResolvedValue(undefined);
  loginByCode.mockReset().mockResolvedValue(undefined);
});

it('names the first thing that is missing, and then signs in', async () => {
  open();
  const heard: unknown[] = [];
  const submit = async () => {
    await page.press('登录');
    heard.push(alert());
  };
  await submit();
  await page.type('手机号', '+86 138 0013-8000 99');
  expect(page.all('[aria-live] > [aria-hidden=true]')).toEqual(['请输入 11 位手机号']);
  await page.type('密码', '12345');
  await submit();
  await page.type('密码', ' 12345');
  await submit();
  await agree();
  await submit();
  expect(heard).toEqual(['请输入 11 位手机号', '密码至少 6 位', '请先勾选并同意《用户协议》与《隐私政策》', '']);
  expect(login.mock.calls).toEqual([['13800138000', ' 12345']]);
});

it('signs in with the sixth digit of the code, and offers another code after a minute', async () => {
  open();
  await page.press('验证码登录');
  await page.press('获取验证码');
  expect([alert(), forms.sendLoginCode.mock.calls]).toEqual(['请输入 11 位手机号', []]);
  await page.type('手机号', '13800138000');
  await page.press('获取验证码');
  expect([alert(), page.named('获取验证码').textContent]).toEqual(['验证码已发送至 138****8000', '60s 后重发']);
  for (const left of ['59s 后重发', '58s 后重发']) {
    await page.after(1000);
    expect(page.named('获取验证码').textContent).toBe(left);
  }
  await agree();
  await page.type('6 位短信验证码', '12345');
  expect(loginByCode).not.toHaveBeenCalled();
  await page.type('6 位短信验证码', '123456');
  expect(loginByCode.mock.calls).toEqual([['13800138000', '123456']]);
});

it('says why a login failed, also when the failure came before', async () => {
  open('Orvo 账号登录已失效，请重新登录');
  expect(alert()).toBe('Orvo 账号登录已失效，请重新登录');
  await page.press('验证码登录');
  expect(alert()).toBe('');
  await page.after(() => {
    store.setState({ error: null });
  });
  login.mockImplementation(async () => {
    store.setState({ error: null });
    store.setState({ error: '请求失败：401' });
  });
  await page.press('密码登录');
  await page.type('手机号', '13800138000');
  await page.type('密码', '123456');
  await agree();
  for (let attempt = 1; attempt <= 2; attempt++) {
    await page.press('登录');
    expect([alert(), login.mock.calls.length]).toEqual(['请求失败：401', attempt]);
  }
});

it('sets a new password and comes back with the number filled in', async () => {
  open();
  await page.press('设置 / 忘记密码');
  await page.type('设置密码的手机号', '13900139000');
  await page.type('设置密码的短信验证码', '123456');
  await page.type('新密码', 'Abcdefg1');
  await page.type('确认新密码', 'Abcdefg2');
  await page.press('确认设置密码');
  expect([alert(), forms.resetPassword.mock.calls]).toEqual(['两次输入的密码不一致。', []]);
  await page.type('确认新密码', 'Abcdefg1');
  forms.resetPassword.mockResolvedValueOnce({});
  await page.press('确认设置密码');
  expect(alert()).toBe('操作暂时未能完成，请稍后重试。');
  await page.press('确认设置密码');
  expect(forms.resetPassword).toHaveBeenLastCalledWith('http://account.example', '13900139000', '123456', 'Abcdefg1');
  expect([alert(), page.named('手机号').getAttribute('value')]).toEqual(['密码已设置，请使用新密码登录。', '13900139000']);
});

it('offers another code for a new password after a minute, also when the phone’s clock was set back', async () => {
  open();
  await page.type('手机号', '13800138000');
  await page.press('设置 / 忘记密码');
  const press = () => page.press('获取设置密码验证码');
  await press();
  vi.setSystemTime(Date.now() - 3_600_000);
  for (let second = 0; second < 60; second++) {
    await page.after(1000);
    await press();
  }
  expect(forms.sendResetPasswordCode.mock.calls.length).toBe(2);
});
