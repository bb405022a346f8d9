import type { Block, Inline } from './parse-markdown';
import { pictureName } from './picture-name';
import { NO_MARKDOWN, readMarkdown } from './read-markdown';

export const wordsOf = (content: readonly Inline[]): string =>
  content
    .map((part) => {
      if (typeof part === 'string') return part;
      if (part.kind === 'code') return part.text;
      return part.kind === 'picture' ? pictureName(part) : wordsOf(part.content);
    })
    .join('');

function linesOf(block: Block): readonly string[] {
  switch (block.kind) {
    case 'paragraph':
    case 'heading':
      return [wordsOf(block.content)];
    case 'code':
      return [block.text];
    case 'quote':
      return block.blocks.flatMap(linesOf);
    case 'list':
      return block.items.flatMap(({ blocks }) => blocks.flatMap(linesOf));
    case 'table':
      return block.rows.flat().map(wordsOf);
    case 'rule':
      return [];
  }
}

/** The beginning of a text without its marks, on one line. */
export const plainText = (markdown: string): string =>
  readMarkdown(markdown, '', true, NO_MARKDOWN).blocks.flatMap(linesOf).join(' ').replace(/\s+/g, ' ').trim();
