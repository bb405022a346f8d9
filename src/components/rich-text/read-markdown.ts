// An answer grows many times a second. Only its end is read again, and whatever reads as before stays the very same object: so
// comparing objects is enough to know what to draw again.
import remend from 'remend';
import { whatFits } from '../../../lib/most-drawn';
import { effortOf } from './effort-of';
import { keepEqual } from './keep-equal';
import { openFence } from './open-fence';
import { parseMarkdown, type Block, type PlacedBlock } from './parse-markdown';

interface MarkdownText {
  readonly text: string;
  /** What the links of the text may refer to. */
  readonly definitions: string;
  readonly blocks: readonly Block[];
  /** Where the source of each block begins and ends. */
  readonly places: readonly PlacedBlock['place'][];
}

export const NO_MARKDOWN: MarkdownText = { text: '', definitions: '', blocks: [], places: [] };

const closing = { comparisonOperators: false, htmlTags: false, katex: false, singleTilde: false };
const BEGINNING = /^(?:\s*$|[\s>]*(?:[-*+]|\d+[.)])\s)/;
const FENCES = /^[ \t>]*(?<fence>`{3,}|~{3,})(?<words>.*)/gm;
/** The next letter may be the digit of a price. */
const LAST_FORMULA = /\$[^\s$](?:[^$\n]*[^\s$])?\$$/;
/** Closing a longer text would take longer than its open marks are seen. */
const LONGEST = 4000;

/** Closes what the last paragraph leaves open. Only that is looked at: all of a long list would take too long for every new word. */
function closeEnd(growing: string): string {
  const source = LAST_FORMULA.test(growing) ? growing.slice(0, -1) : growing;
  let from = source.trimEnd().length;
  for (let end = from; from > 0; end = from - 1) {
    from = source.lastIndexOf('\n', end - 1) + 1;
    if (BEGINNING.test(source.slice(from, end))) break;
  }
  let fence = '';
  for (const { groups = {} } of source.slice(0, from).matchAll(FENCES)) fence = openFence(fence, groups);
  return fence !== '' || source.length - from > LONGEST ? source : source.slice(0, from) + remend(source.slice(from), closing);
}

/** While a text is still `growing`, whatever its end leaves open is closed. `before` is what was read of it last. */
export function readMarkdown(text: string, definitions: string, growing: boolean, before: MarkdownText): MarkdownText {
  // Another definition may give a meaning to any text.
  const isGrown = definitions === before.definitions && text.startsWith(before.text);
  const kept = isGrown ? settledBlocks(before) : 0;
  const [, from] = before.places[kept - 1] ?? [0, 0];
  const found = parseMarkdown(text.slice(from), definitions);

  const blocks = [...before.blocks.slice(0, kept), ...found.map(({ block }) => block)];
  const places = [...before.places.slice(0, kept), ...found.map(({ place }) => [from + place[0], from + place[1]] as const)];
  const last = places.at(-1);
  if (growing && last !== undefined) {
    const source = text.slice(...last);
    const closed = closeEnd(source);
    const [block, more] = closed === source ? [] : parseMarkdown(closed, definitions);
    if (block !== undefined && more === undefined) blocks[blocks.length - 1] = block.block;
  }
  for (const [index, fits] of whatFits(blocks, effortOf).entries())
    if (!fits) blocks[index] = { kind: 'plain', text: text.slice(...(places[index] ?? [0, 0])).trim() };
  return { text, definitions, places, blocks: blocks.map((block, index) => keepEqual(before.blocks[index], block)) };
}

/**
 * How many blocks no further text can change. The last one can. So can the one before it, as long as the first two lines of the last are
 * not complete: they may turn out to continue it, as "#" becomes "#tag" and "2" becomes "2. More".
 */
function settledBlocks({ text, places }: MarkdownText): number {
  const [start] = places.at(-1) ?? [0];
  const secondLine = text.indexOf('\n', start) + 1;
  return Math.max(0, places.length - (secondLine > 0 && text.includes('\n', secondLine) ? 1 : 2));
}
