import { openFence } from './open-fence';

/** What begins a line: a fence, or a formula that does not end on it. */
const MARKS = /^[ \t>]*(?:(?<fence>`{3,}|~{3,})(?<words>.*)|\$\$(?!.*\$\$))/gm;

/** The text with no blank line inside a formula, where markdown would part it. */
export function wholeFormulas(text: string): string {
  if (!text.includes('$$')) return text;
  let [whole, from, fence] = ['', 0, ''];
  MARKS.lastIndex = 0;
  for (let mark = MARKS.exec(text); mark !== null; mark = MARKS.exec(text)) {
    const start = MARKS.lastIndex;
    if (mark.groups?.['fence'] !== undefined) fence = openFence(fence, mark.groups);
    else if (fence === '') {
      const end = text.indexOf('$$', start);
      if (end < 0) break;
      whole += text.slice(from, start) + text.slice(start, end).replace(/\n(?:[ \t>]*\n)+/g, '\n');
      from = end;
      MARKS.lastIndex = end + 2;
    }
  }
  return whole + text.slice(from);
}
