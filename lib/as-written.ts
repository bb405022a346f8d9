import { showUnseen } from './show-unseen';

/** Letters and digits that are written from right to left. */
const TURNED = '\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc\\u{10800}-\\u{10fff}\\u{1e800}-\\u{1efff}';
const WORDS = new RegExp(`[${TURNED}][${TURNED}\\p{M}]*(?: [${TURNED}][${TURNED}\\p{M}]*)*`, 'gu');

export const isTurned = (text: string): boolean => text.search(WORDS) >= 0;
/** How often a text turns. */
export const turnsIn = (text: string): number => text.match(WORDS)?.length ?? 0;

/**
 * A command, a path or an address in the order in which a program reads it: from the left, character by character. Otherwise one Hebrew
 * letter at its beginning would have the whole line drawn from the right, and what runs would seem to stand behind a "#".
 */
export function asWritten(text: string): string {
  const seen = showUnseen(text);
  return isTurned(seen) ? seen.replace(WORDS, '\u2068$&\u2069').replace(/^/gm, '\u200e') : seen;
}

/** The same within a sentence that runs from right to left itself. */
export const asWrittenWithin = (text: string): string => `\u2066${asWritten(text)}\u2069`;
