import { turnsIn } from '../../../lib/as-written';

const count = (text: string, signs: RegExp) => text.match(signs)?.length ?? 0;

/** These are looked up one by one, and drawn over others. */
const PILED = /[\p{M}\u200d\u{10000}-\u{10ffff}]/gu;
/** How many of its letters take as long as a hundred others. */
export const hardLetters = (text: string): number => count(text, PILED) + turnsIn(text);

const MOST_HARD = 1000;
const MOST_LETTERS = 50_000;
/** Code, which may be long, is easier to draw. */
const MOST_CODE = 200_000;
const FENCE = /^[ \t>]*(?:```|~~~)/m;
/** A quote right below other words: to find its end, the parser looks through all lines that follow. */
const QUOTE_BELOW = /^((?:[ \t]*>)*)[ \t]*[^\s>].*\n(?=\1[ \t]*>)/gm;
const MOST_LINES_AGAIN = 300_000;
/** Nobody reads them. */
const PICTURES = /\]\(data:image\/[^)\s]*/gi;

/** Whether even the letters of a text would hold up the page, or to find out what they mean. */
export function isHeavy(text: string): boolean {
  if (text.length <= MOST_HARD) return false;
  const { length } = text.length > MOST_LETTERS ? text.replace(PICTURES, '') : text;
  if (length > MOST_CODE || (length > MOST_LETTERS && !FENCE.test(text)) || hardLetters(text) > MOST_HARD) return true;
  return count(text, QUOTE_BELOW) * count(text, /\n/g) > MOST_LINES_AGAIN;
}
