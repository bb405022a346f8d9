// The text alone of a laid-out form, for what would take too long to be drawn as it is meant.
import type { AskHtmlBlock, AskHtmlSpan } from '../../../features/control-plane/prompts/model/ask/ask-html-document';

type Spans = readonly AskHtmlSpan[];

export const textOf = (spans: Spans): string => spans.map(({ text }) => text).join('');

export function plainText(block: AskHtmlBlock): string {
  switch (block.kind) {
    case 'text':
      return textOf(block.spans);
    case 'list':
      return block.items.map(textOf).join('\n');
    case 'pre':
      return block.text;
    case 'table':
      return block.rows.map((cells) => cells.map(textOf).join(' | ')).join('\n');
    case 'field':
      return '';
    case 'image':
    case 'svg':
      return block.alt;
  }
}

/** Each run of letters is an element, and so is what holds it. */
const ofSpans = (spans: Spans) => 2 + spans.length;
const ofAll = (lists: readonly Spans[]) => lists.reduce((sum, spans) => sum + ofSpans(spans), 0);
const PICTURE = 300;

/** Of a block, or of a title. */
export function effortOf(part: AskHtmlBlock | Spans): number {
  if (!('kind' in part)) return ofSpans(part);
  switch (part.kind) {
    case 'text':
      return ofSpans(part.spans);
    case 'list':
      return 2 * ofAll(part.items);
    case 'table':
      return ofAll(part.rows.flat());
    case 'image':
    case 'svg':
      return PICTURE;
    case 'pre':
    case 'field':
      return 1;
  }
}
