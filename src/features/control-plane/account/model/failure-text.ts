/** What people read of a failure: its own sentence if it has one for them, never a code or a program's complaint. */
export function failureText(error: unknown, fallback: string): string {
  if (!(error instanceof Error)) return fallback;
  if (error.message === 'request_timeout') return '请求超时，请检查网络后重试。';
  // What is written for people is written in Chinese; storage and the system complain in English.
  return /[\u4e00-\u9fff]/.test(error.message) ? error.message : fallback;
}
