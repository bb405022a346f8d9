import { CodedError } from '../../../../../lib/coded-error';

const platformErrors = [CodedError, TypeError, SyntaxError];

/** What people read of a failure: its own sentence if it has one for them, never a code or a program's complaint. */
export function failureText(error: unknown, fallback: string): string {
  if (!(error instanceof Error) || error.message === '') return fallback;
  if (error.message === 'request_timeout') return '请求超时，请检查网络后重试。';
  return platformErrors.some((kind) => error instanceof kind) ? fallback : error.message;
}
