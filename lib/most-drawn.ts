// What others write can ask for more than any page can draw: 20,000 letters can make a million boxes, a small picture can take
// gigabytes. So whatever they write is counted before it is drawn. What exceeds these limits is shown as plain text, or by its name.

/** How many boxes, texts and shapes one piece may have. They take about 0.1 s to draw, on a phone three times as long. */
const MOST_ELEMENTS = 6000;
/** Things within things. */
export const MOST_LEVELS = 32;
/** How many points a picture may have. Each takes four bytes while it is shown, however small the file is. */
export const MOST_POINTS = 25_000_000;
/** The same for a picture that the user has enlarged: as many as the best phones' cameras take. */
export const MOST_POINTS_ALONE = 128_000_000;

/** Which parts of one piece can be drawn as they are meant. One that does not fit leaves its room to those behind it. */
export function whatFits<Part>(parts: readonly Part[], effortOf: (part: Part) => number): readonly boolean[] {
  let left = MOST_ELEMENTS;
  return parts.map((part) => {
    const effort = effortOf(part);
    if (effort > left) return false;
    left -= effort;
    return true;
  });
}

/** Emoji that are made of several take as long as a thousand letters each. */
const MOST_JOINED = 700;

/** Whether a plain text is drawn whole: it has at most this many letters. */
export const isDrawnWhole = (text: string, mostLetters: number): boolean =>
  text.length <= mostLetters && (text.match(/\u200d/g)?.length ?? 0) <= MOST_JOINED;
