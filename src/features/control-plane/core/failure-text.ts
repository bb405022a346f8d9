// What people read of a failure.
import { UserError } from '../../../../lib/coded-error';
import { fieldsOf } from '../../../../lib/json';
import { OUTCOME_UNKNOWN } from '../../../../lib/write-or-find';

/** What failures mean for the user, by their code. */
type Meanings = Readonly<Record<string, string>>;

const always: Meanings = {
  request_timeout: '请求超时，请检查网络后重试。',
  [OUTCOME_UNKNOWN]: '没有收到答复，可能已经完成。请先查看结果，再决定是否重试。',
};

/** The failure's own sentence if it has one for the user, else the meaning of its code, else the fallback; never a program's complaint. */
export function failureText(error: unknown, fallback: string, meanings: Meanings = {}): string {
  if (error instanceof UserError) return error.text;
  const { code, message } = fieldsOf(error);
  for (const name of [code, message])
    for (const table of [meanings, always]) if (typeof name === 'string' && Object.hasOwn(table, name)) return table[name] ?? fallback;
  return fallback;
}
