/** These are looked up one by one, and drawn over others. */
export const PILED = /[\p{M}\u200d\u{10000}-\u{10ffff}]/gu;

const MOST_PILED = 1500;
const MOST_LETTERS = 50_000;
/** Code, which may be long, is easier to draw. */
const MOST_CODE = 200_000;
const FENCE = /^[ \t>]*(?:```|~~~)/m;

/** Whether even the letters of a text would hold up the page, or to find out what they mean. */
export const isHeavy = (text: string): boolean =>
  text.length > MOST_CODE ||
  (text.length > MOST_LETTERS && !FENCE.test(text)) ||
  (text.length > 2 * MOST_PILED && (text.match(PILED)?.length ?? 0) > MOST_PILED);
