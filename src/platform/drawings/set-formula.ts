import katex from 'katex';

/** What a formula may do: no links, no pictures, nothing larger than a screen, no endless definitions. An error is shown in red. */
const RULES = { throwOnError: false, strict: false, trust: false, maxSize: 20, maxExpand: 500 } as const;
/** A longer one would hold up everything else on the page, and so would some that are short. */
const LONGEST = 3000;
const LONGEST_MARKUP = 600_000;
/** A short text that defines names can say as much as a book. */
const NAMES = /\\(?:[egx]?def|let|futurelet|(?:new|renew|provide)command)(?![A-Za-z])/;

/** The markup of a formula in TeX. What would take too long, or is nested too deeply, stands as it was written. */
export function setFormula(source: string, displayMode: boolean): string {
  const written = source.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  if (source.length > LONGEST || NAMES.test(source)) return written;
  try {
    const markup = katex.renderToString(source, { ...RULES, displayMode });
    return markup.length > LONGEST_MARKUP ? written : markup;
  } catch {
    return written;
  }
}
