// What a failure of a mini app means for its user, by what its program calls it.
import { messageOf } from '../../../../lib/coded-error';
import { fieldsOf } from '../../../../lib/json';
import { failureText } from '../../control-plane/core/failure-text';

const words: readonly (readonly [RegExp, string])[] = [
  [/direct_only_unavailable|rtc_closed|rtc_request_timeout/, '现在连不上家里的电脑：和电脑连同一个 WiFi，或保持蜂窝网络直连。'],
  [/network|fetch failed|econn|timeout/, '网络不太稳定，没连上电脑。稍后再试，或换个网络环境。'],
  [/command_failed|rpc_error/, '电脑上的应用这次没执行成功，稍后再试。'],
  [/too_large|413/, '这个东西太大了，传不过去。'],
];

/** What came is not what the computer has; the failure itself only says so to those who know how packages are made. */
const BROKEN: readonly unknown[] = ['bundle_verify_failed', 'app_shell_integrity'];

/** The same would come again, as long as it has taken. */
export const isRefused = (error: unknown): boolean => [...BROKEN, 'app_shell_too_large'].includes(fieldsOf(error)['code']);

export function humanizeError(error: unknown): string {
  if (BROKEN.includes(fieldsOf(error)['code'])) return '电脑发来的应用包不完整，没有安装。稍后再试。';
  const message = messageOf(error).toLowerCase();
  return failureText(error, words.find(([names]) => names.test(message))?.[1] ?? '出了点小问题。稍后再试。');
}
