// How much of a page a text takes up once it is drawn, in elements: a box or a run of letters is one.
import { FORMULA_EFFORT } from '../../platform/drawings/formula-effort';
import { hardLetters } from './is-heavy';
import type { Block, Inline } from './parse-markdown';

/** How many plain letters are as much work as an element; more of them where no line has to be broken. */
const LETTERS = 20;
const CODE_LETTERS = 200;
/** The name of an app follows the computer's list of them. A picture may have to be asked for. */
const LINK = 12;
const PICTURE = 20;
const DIAGRAM = 400;

const ofText = (text: string, letters = LETTERS) => 1 + text.length / letters + hardLetters(text) / 2;
const sumOf = <Part>(parts: readonly Part[], effort: (part: Part) => number) => parts.reduce((sum, part) => sum + effort(part), 0);

function ofPiece(piece: Inline): number {
  if (typeof piece === 'string') return ofText(piece);
  switch (piece.kind) {
    case 'picture':
      return PICTURE;
    case 'formula':
      return FORMULA_EFFORT + 2 * piece.text.length;
    case 'code':
      return ofText(piece.text);
    case 'link':
      return LINK + sumOf(piece.content, ofPiece);
    case 'strong':
    case 'emphasis':
    case 'struck':
      return 1 + sumOf(piece.content, ofPiece);
  }
}

/** A plain text is next to none. */
export function effortOf(block: Block): number {
  switch (block.kind) {
    case 'paragraph':
    case 'heading':
      return 1 + sumOf(block.content, ofPiece);
    case 'code':
      return 10 + ofText(block.text, CODE_LETTERS);
    case 'plain':
      return 0;
    case 'diagram':
      return DIAGRAM;
    case 'list':
      return 1 + sumOf(block.items, ({ blocks }) => 4 + sumOf(blocks, effortOf));
    case 'quote':
      return 2 + sumOf(block.blocks, effortOf);
    case 'table':
      return 2 + sumOf(block.rows, (cells) => 1 + sumOf(cells, (content) => 2 + sumOf(content, ofPiece)));
    case 'rule':
      return 1;
  }
}
