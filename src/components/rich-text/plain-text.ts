// The beginning of an answer where there is room for a line. Lists show many of them before any answer is drawn, so this does without
// the reader of markdown: it takes away the marks that people would stumble over.

const marks: readonly (readonly [RegExp, string])[] = [
  [/^[ \t]*(?:```.*|~~~.*|(?:[-*_][ \t]*){3,}|(?:\|[ \t]*)?(?::?-+:?[ \t]*\|[ \t]*)+(?::?-+:?[ \t]*)?)$/gm, ' '],
  [/^[ \t]*(?:#{1,6}[ \t]+|>[ \t]?|[-*+][ \t]+(?:\[[ x]\][ \t]+)?|\d+[.)][ \t]+)+/gm, ''],
  [/!?\[([^\][]*)\]\([^)[]*\)/g, '$1'],
  [/\*\*|__|~~|`+/g, ''],
  [/\|/g, ' '],
  [/(?<![\w*])\*(?=\S)([^*\n]+)(?<=\S)\*(?![\w*])/g, '$1'],
];

/** A text without its marks, on one line. */
export const plainText = (markdown: string): string =>
  marks
    .reduce((text, [mark, place]) => text.replace(mark, place), markdown)
    .replace(/\s+/g, ' ')
    .trim();
