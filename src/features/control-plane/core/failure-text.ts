// What people read of a failure.
import { UserError } from '../../../../lib/coded-error';
import { fieldsOf, textOr } from '../../../../lib/json';
import { entryOf } from '../../../../lib/records';
import { isOutcomeUnknown } from '../../../../lib/write-or-find';
import { deviceCopy } from './copy/copy';

/** What failures mean for the user, by their code. */
type Meanings = Readonly<Record<string, string>>;

const always: Meanings = { request_timeout: '请求超时，请检查网络后重试。', not_logged_in: '请先登录 Orvo 账号' };

/** The failure's own sentence if it has one for the user, else the meaning of its code, else the fallback. Never a technical message. */
export function failureText(error: unknown, fallback: string, meanings: Meanings = {}): string {
  if (error instanceof UserError) return error.text;
  const { code, message } = fieldsOf(error);
  const known = { ...always, ...meanings };
  const otherwise = isOutcomeUnknown(error) ? deviceCopy().outcome.unknown : fallback;
  return entryOf(known, textOr(code, '')) ?? entryOf(known, textOr(message, '')) ?? otherwise;
}

/** `sentence` says that something has failed, and why. When nobody knows whether it has, another sentence says that instead. */
export const failureSentence = (error: unknown, sentence: string): string =>
  isOutcomeUnknown(error) ? deviceCopy().outcome.unknown : sentence;

/** The same for a dialog, whose title says that it has failed. */
export const failureDialog = (error: unknown, title: string, message: string): { readonly title: string; readonly message: string } =>
  isOutcomeUnknown(error) ? { title: deviceCopy().outcome.title, message: deviceCopy().outcome.advice } : { title, message };
