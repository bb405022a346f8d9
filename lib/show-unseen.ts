/** What belongs to an emoji and is no character of its own. */
const IN_EMOJI = '[\\u2190-\\u27ff\\u2900-\\u2bff\\u3030\\u303d\\u3297\\u3299\\u{1f000}-\\u{1faff}]\\ufe0f?\\u200d?|\\ufe0f\\u20e3';
const UNSEEN =
  '[\\0-\\x08\\x0b-\\x1f\\x7f-\\x9f\\u00ad\\u034f\\u061c\\u115f\\u1160\\u17b4\\u17b5\\u180b-\\u180f\\u200b-\\u200f\\u2028-\\u202e' +
  '\\u2060-\\u206f\\u2800\\u3164\\ufe00-\\ufe0f\\ufeff\\uffa0\\ufff0-\\ufffb\\u{1d173}-\\u{1d17a}\\u{e0000}-\\u{e0fff}\\ud800-\\udfff]';
/** No letter has more marks than four; with more, they cover the lines above and below. */
const PILED = '\\p{M}(?<=\\p{M}{5})';
const SIGNS = new RegExp(`${IN_EMOJI}|(${UNSEEN}|${PILED})`, 'gu');

export function writeOut(sign: string): string {
  const code = (sign.codePointAt(0) ?? 0).toString(16);
  return code.length > 4 ? `\\u{${code}}` : `\\u${code.padStart(4, '0')}`;
}

/**
 * Writes out characters that cannot be seen, or that move or cover what stands beside them, as in `\u202e`. They can make a command or a
 * name look like another one.
 */
export const showUnseen = (text: string): string =>
  text.replaceAll('\r\n', '\n').replace(SIGNS, (all, unseen?: string) => (unseen === undefined ? all : writeOut(unseen)));

const ALL_UNSEEN = new RegExp(UNSEEN, 'gu');
/** As people read it. */
export const withoutUnseen = (text: string): string => text.replace(ALL_UNSEEN, '');
