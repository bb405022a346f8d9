// What people read when the account service refuses or cannot be reached.
import { isAbort } from '../../../../../lib/coded-error';
import { fieldsOf, textOr } from '../../../../../lib/json';

export const ENTERPRISE_ACCOUNT_RESTRICTED = 'enterprise_account_restricted';

const wrongPassword = '手机号或密码不正确。若尚未设置密码，请用验证码登录，或选择“设置 / 忘记密码”。';

const authMessages = new Map([
  ['authentication_failed', wrongPassword],
  ['account_locked', '密码尝试次数过多，请 15 分钟后重试，或使用验证码登录。'],
  ['account_deactivated', '账号已注销，无法登录。'],
  ['invalid_phone', '请输入正确的 11 位手机号。'],
  ['invalid_password', '密码须为 8–14 位，包含大写字母、小写字母和数字。'],
  ['invalid_code', '请输入 6 位短信验证码。'],
  ['code_expired', '验证码已过期，请重新获取。'],
  ['code_mismatch', '验证码不正确，请核对后重试。'],
  ['code_send_too_frequent', '验证码发送过于频繁，请 60 秒后重试。'],
  ['code_daily_limit', '今日验证码已达上限，请明天再试。'],
  ['sms_provider_rate_limited', '短信发送过于频繁，请稍后重试。'],
  ['sms_send_failed', '短信暂时发送失败，请稍后重试。'],
]);

/** What the service's own name for a refusal means; nothing for a failure without a known one. */
export const refusedCodeMessage = (error: unknown): string | undefined => authMessages.get(textOr(fieldsOf(error)['code'], ''));

export function accountAuthErrorMessage(status: number, code?: string): string {
  const known = code === undefined ? undefined : authMessages.get(code);
  if (known !== undefined) return known;
  if (status === 401) return wrongPassword;
  if (status === 429) return '操作过于频繁，请稍后重试。';
  if (status === 403) return '当前操作未获允许，请使用验证码登录或稍后重试。';
  return '账号服务暂时无法完成请求，请稍后重试。';
}

export const enterpriseRestrictedMessage = (message?: string): string => message?.trim() || '企业账号不支持该操作';

export function enterpriseRestriction(error: unknown): string | null {
  const { code, body } = fieldsOf(error);
  return code === ENTERPRISE_ACCOUNT_RESTRICTED ? enterpriseRestrictedMessage(textOr(body, undefined)) : null;
}

/** One sentence for a form, whatever went wrong. */
export function accountFormError(error: unknown): string {
  const { status, code, message } = fieldsOf(error);
  if (code === 'account_transport_unavailable') return '无法连接账号服务，请检查网络后重试。';
  if (isAbort(error) || message === 'request_timeout') return '请求超时，请检查网络后重试。';
  const restriction = enterpriseRestriction(error);
  if (restriction !== null) return restriction;
  return typeof status === 'number' ? accountAuthErrorMessage(status, textOr(code, undefined)) : '操作暂时未能完成，请稍后重试。';
}
