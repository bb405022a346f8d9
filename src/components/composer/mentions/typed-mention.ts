// The mention that is being typed at the cursor: a sign, and part of a name behind it.
import { markdownSpans } from './markdown-spans';

export interface TypedMention {
  /** Where its sign stands. */
  readonly start: number;
  readonly query: string;
}

/** What is still open at the cursor counts up to it. */
const rules = { openCode: true, addresses: true, label: /[^\]\n]*/y, target: /[^\n)]*(?:\)|$)/y };

/** "#" names an app, "@" a friend. Null in code, in links and addresses, behind a backslash, and once a blank was typed. */
export function detectInlineMention(text: string, cursor: number, sign: '#' | '@'): TypedMention | null {
  if (!Number.isInteger(cursor) || cursor < 0 || cursor > text.length) return null;
  const start = cursor === 0 ? -1 : text.lastIndexOf(sign, cursor - 1);
  if (start < 0) return null;
  const query = text.slice(start + 1, cursor);
  if (/[\s#@]/.test(query) || isEscaped(text, start)) return null;
  if (sign === '@' && /[\w.%+-]/.test(text.charAt(start - 1))) return null;
  const isInside = markdownSpans(text.slice(0, cursor), rules).some((span) => span.start <= start && start < span.end);
  return isInside ? null : { start, query };
}

export const detectAppMention = (text: string, cursor: number): TypedMention | null => detectInlineMention(text, cursor, '#');

/** Behind an odd number of backslashes. */
export function isEscaped(text: string, at: number): boolean {
  let slashes = 0;
  while (text[at - 1 - slashes] === '\\') slashes++;
  return slashes % 2 === 1;
}
