// What others write can ask for more than any page can draw: 20,000 letters for a million boxes, a short picture for gigabytes. So
// whatever they write is counted before it is drawn. What goes beyond this stands as plain text, or as its name.

/** Boxes, texts and shapes that one piece of theirs may bring along: they take some 0.1 s, on a phone three times as long. */
const MOST_ELEMENTS = 6000;
/** Things within things. */
export const MOST_LEVELS = 32;
/** Points of one picture. Each takes four bytes as long as the picture is shown, however short its file is. */
export const MOST_POINTS = 25_000_000;
/** Of one that the user wants to see large: the best phones take them so. */
export const MOST_POINTS_ALONE = 128_000_000;

/** Which parts of one piece can be drawn as they are meant; what is left out leaves its room to those behind it. */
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

/** Whether a plain text of at most so many letters is drawn at once. */
export const isDrawnWhole = (text: string, mostLetters: number): boolean =>
  text.length <= mostLetters && (text.match(/\u200d/g)?.length ?? 0) <= MOST_JOINED;
