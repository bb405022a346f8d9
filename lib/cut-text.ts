// Texts cut to a length in UTF-16 units. No half of an emoji is left.

const startsPair = (unit: string) => unit >= '\ud800' && unit <= '\udbff';
const endsPair = (unit: string) => unit >= '\udc00' && unit <= '\udfff';

/** The first `length` units at most. */
export const firstUnits = (text: string, length: number): string =>
  text.length > length ? text.slice(0, startsPair(text.charAt(length - 1)) ? length - 1 : length) : text;

/** The first `length` units, "…" being the last of them. */
export const cutText = (text: string, length: number): string => `${firstUnits(text, length - 1)}…`;

export function capText(text: string, length: number): string {
  return text.length > length ? cutText(text, length) : text;
}

/** Without any of these signs at its end. A pattern would try a long run of them once more from each of its places. */
export function withoutEnd(text: string, signs: string): string {
  let { length } = text;
  while (length > 0 && signs.includes(text.charAt(length - 1))) length--;
  return text.slice(0, length);
}

/** The end of a text, with "…" in front when something was cut off. */
export function capStart(text: string, length: number): string {
  if (text.length <= length) return text;
  const start = text.length - length + 1;
  return `…${text.slice(endsPair(text.charAt(start)) ? start + 1 : start)}`;
}
