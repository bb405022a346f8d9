import { cutMarkdown } from './cut-markdown';
import { isHeavy } from './is-heavy';
import { parseMarkdown, type Block, type ListItem } from './parse-markdown';
import { wordsOf } from './words-of';

/** All of a text as it is read, without its marks: what can be selected piece by piece, and copied to where nobody knows markdown. */
export function textAsRead(markdown: string): string {
  const { parts, definitions } = cutMarkdown(markdown);
  return parts
    .map(({ text }) => (isHeavy(text) ? text.trim() : linesOf(parseMarkdown(text, definitions).map(({ block }) => block))))
    .join('\n\n');
}

const linesOf = (blocks: readonly Block[], between = '\n\n'): string =>
  blocks
    .map(textOf)
    .filter((text) => text !== '')
    .join(between);

function textOf(block: Block): string {
  switch (block.kind) {
    case 'paragraph':
    case 'heading':
      return wordsOf(block.content);
    case 'code':
    case 'plain':
      return block.text;
    case 'diagram':
      return block.source;
    case 'list':
      return block.items.map((item, at) => itemOf(item, block.first === undefined ? '•' : `${block.first + at}.`)).join('\n');
    case 'quote':
      return linesOf(block.blocks);
    // As spreadsheets take it.
    case 'table':
      return block.rows.map((cells) => cells.map(wordsOf).join('\t')).join('\n');
    case 'rule':
      return '';
  }
}

/** What belongs to it stands below its own words, not below its sign. */
function itemOf({ done, blocks }: ListItem, sign: string): string {
  const begun = `${done === undefined ? sign : done ? '☑' : '☐'} `;
  return begun + linesOf(blocks, '\n').replaceAll('\n', `\n${' '.repeat(begun.length)}`);
}
