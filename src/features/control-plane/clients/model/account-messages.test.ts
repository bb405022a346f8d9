import { expect, it } from 'vitest';
import { abortError } from '../../../../../lib/coded-error';
import { accountFormError, ENTERPRISE_ACCOUNT_RESTRICTED } from './account-messages';

it.each([
  [{ code: 'account_transport_unavailable' }, '无法连接账号服务，请检查网络后重试。'],
  [abortError('stale_read_cancelled'), '请求超时，请检查网络后重试。'],
  [new Error('request_timeout'), '请求超时，请检查网络后重试。'],
  [{ status: 403, code: ENTERPRISE_ACCOUNT_RESTRICTED, body: ' ' }, '企业账号不支持该操作'],
  [{ status: 429, code: 'code_send_too_frequent' }, '验证码发送过于频繁，请 60 秒后重试。'],
  [{ status: 429, code: 'other' }, '操作过于频繁，请稍后重试。'],
  [{ status: 400, code: 'constructor' }, '账号服务暂时无法完成请求，请稍后重试。'],
  [null, '操作暂时未能完成，请稍后重试。'],
])('reads %j as %s', (error, text) => {
  expect(accountFormError(error)).toBe(text);
});
