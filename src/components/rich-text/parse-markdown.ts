// Markdown as the app draws it: a small tree that knows nothing of the parser. Markup in the text stays text, and every address is
// kept as written.
import MarkdownIt, { type Env, type Token } from 'markdown-it';
import cjkFriendly from 'markdown-it-cjk-friendly';
import { MOST_LEVELS } from '../../../lib/most-drawn';
import { findAddresses } from './find-addresses';
import { keepFormulas } from './keep-formulas';

export type Inline =
  | string
  | { readonly kind: 'strong' | 'emphasis' | 'struck'; readonly content: readonly Inline[] }
  | { readonly kind: 'code'; readonly text: string }
  | { readonly kind: 'link'; readonly address: string; readonly content: readonly Inline[] }
  | { readonly kind: 'picture'; readonly address: string; readonly name: string }
  /** `text` as it was written, with its dollar signs. */
  | { readonly kind: 'formula'; readonly text: string };

type CellAlign = 'left' | 'center' | 'right';

export interface ListItem {
  /** Set on an item that can be ticked. */
  readonly done?: boolean;
  readonly blocks: readonly Block[];
}

export type Block =
  | { readonly kind: 'paragraph'; readonly content: readonly Inline[] }
  | { readonly kind: 'heading'; readonly level: number; readonly content: readonly Inline[] }
  | { readonly kind: 'code'; readonly text: string }
  /** As it was written: to draw what it means would take too long. */
  | { readonly kind: 'plain'; readonly text: string }
  /** An open one still grows: nobody could draw it yet. */
  | { readonly kind: 'diagram'; readonly source: string; readonly open?: true }
  | { readonly kind: 'list'; readonly first?: number; readonly items: readonly ListItem[] }
  | { readonly kind: 'quote'; readonly blocks: readonly Block[] }
  | { readonly kind: 'table'; readonly align: readonly CellAlign[]; readonly rows: readonly (readonly (readonly Inline[])[])[] }
  | { readonly kind: 'rule' };

const parser = new MarkdownIt().use(cjkFriendly).use(keepFormulas).use(findAddresses);
// What may be opened is decided by whoever draws a link; the parser would refuse paths and rewrite Chinese file names.
parser.validateLink = () => true;
parser.normalizeLink = (address) => address;
parser.normalizeLinkText = (text) => text;

export interface PlacedBlock {
  readonly block: Block;
  /** Where its source begins and ends in the text. */
  readonly place: readonly [from: number, to: number];
}

/** The parser fills up the rows of a table: a short text would have the page draw a hundred thousand empty cells. */
const MOST_MISSING_CELLS = 2000;

/** All pieces of an answer have the same ones. */
let last: { readonly definitions: string; readonly references: NonNullable<Env['references']> } = { definitions: '', references: {} };

function referencesOf(definitions: string): NonNullable<Env['references']> {
  if (last.definitions !== definitions) {
    const known: Env = {};
    parser.parse(definitions, known);
    last = { definitions, references: known.references ?? {} };
  }
  return last.references;
}

/** `definitions` are the lines that say where links lead. Those of `text` itself do not count: it may be a piece of a longer one. */
export function parseMarkdown(text: string, definitions = ''): PlacedBlock[] {
  const references = new Proxy(referencesOf(definitions), { set: () => true });
  const tokens = parser.parse(text, { references, tableCellBudget: MOST_MISSING_CELLS });
  const lineStarts = [0];
  for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', end + 1)) lineStarts.push(end + 1);
  const placed: PlacedBlock[] = [];
  for (let at = 0; at < tokens.length;) {
    const end = endOf(tokens, at);
    const [first = 0, last = 0] = tokens[at]?.map ?? [];
    const [block] = toBlocks(tokens.slice(at, end));
    if (block !== undefined) placed.push({ block, place: [lineStarts[first] ?? text.length, lineStarts[last] ?? text.length] });
    at = end;
  }
  return placed;
}

/** Behind the token that closes the one at `from`. */
function endOf(tokens: readonly Token[], from: number): number {
  let depth = 0;
  for (let at = from; at < tokens.length; at++) {
    depth += tokens[at]?.nesting ?? 0;
    if (depth <= 0) return at + 1;
  }
  return tokens.length;
}

/** What lies within too many lists and quotes stands in the last one. */
function toBlocks(tokens: readonly Token[], depth = 0): Block[] {
  const blocks: Block[] = [];
  for (let at = 0; at < tokens.length;) {
    const end = endOf(tokens, at);
    const token = tokens[at];
    if (depth > MOST_LEVELS && token !== undefined && /^(?:blockquote|bullet_list|ordered_list|list_item)_/.test(token.type)) {
      at++;
      continue;
    }
    const block = token && toBlock(token, tokens.slice(at + 1, end - 1), depth);
    if (block !== undefined) blocks.push(block);
    at = end;
  }
  return blocks;
}

function toBlock(token: Token, inside: readonly Token[], depth: number): Block | undefined {
  switch (token.type) {
    case 'paragraph_open':
      return { kind: 'paragraph', content: inlineOf(inside[0]) };
    case 'heading_open':
      return { kind: 'heading', level: Number(token.tag.slice(1)), content: inlineOf(inside[0]) };
    case 'fence':
      if (isDiagram(token)) return { kind: 'diagram', source: token.content.trimEnd(), ...(!isClosed(token) && { open: true }) };
      return { kind: 'code', text: token.content.replace(/\n$/, '') };
    case 'code_block':
      return { kind: 'code', text: token.content.replace(/\n$/, '') };
    case 'bullet_list_open':
      return { kind: 'list', items: itemsOf(inside, depth) };
    case 'ordered_list_open':
      return { kind: 'list', first: Number(token.attrGet('start') ?? 1), items: itemsOf(inside, depth) };
    case 'blockquote_open':
      return { kind: 'quote', blocks: toBlocks(inside, depth + 1) };
    case 'table_open':
      return toTable(inside);
    case 'hr':
      return { kind: 'rule' };
    default:
      return undefined;
  }
}

const isDiagram = ({ info, content }: Token) => info.trim() === 'mermaid' && content.trim() !== '';

function isClosed({ content, map }: Token): boolean {
  const [first = 0, last = 0] = map ?? [];
  const lines = content.split('\n').length - (content.endsWith('\n') ? 1 : 0);
  return last - first === lines + 2;
}

/** What stands within each token of this type. */
function partsOf(tokens: readonly Token[], type: string): (readonly Token[])[] {
  const parts: (readonly Token[])[] = [];
  for (let at = 0; at < tokens.length; at++) {
    if (tokens[at]?.type !== type) continue;
    const end = endOf(tokens, at);
    parts.push(tokens.slice(at + 1, end - 1));
    at = end - 1;
  }
  return parts;
}

const TICK_BOX = /^\[([ xX])\]\s+/;

const itemsOf = (tokens: readonly Token[], depth: number) =>
  partsOf(tokens, 'list_item_open').map((item) => toListItem(toBlocks(item, depth + 1)));

function toListItem(blocks: readonly Block[]): ListItem {
  const [first, ...rest] = blocks;
  const [opening, ...content] = first?.kind === 'paragraph' ? first.content : [];
  const box = typeof opening === 'string' ? TICK_BOX.exec(opening) : null;
  if (box === null || typeof opening !== 'string') return { blocks };
  const text = opening.slice(box[0].length);
  return { done: box[1] !== ' ', blocks: [{ kind: 'paragraph', content: text === '' ? content : [text, ...content] }, ...rest] };
}

const alignments: Readonly<Record<string, CellAlign>> = { 'text-align:center': 'center', 'text-align:right': 'right' };

/** Without the empty cells at the end, which the parser has added. */
const written = (cells: readonly Inline[][]) => cells.slice(0, cells.findLastIndex((cell) => cell.length > 0) + 1);

function toTable(tokens: readonly Token[]): Block {
  const rows = partsOf(tokens, 'tr_open').map((cells) => written(cells.filter(({ type }) => type === 'inline').map(inlineOf)));
  const align = tokens.filter(({ type }) => type === 'th_open').map((cell) => alignments[cell.attrGet('style') ?? ''] ?? 'left');
  return { kind: 'table', align, rows };
}

const styles = { strong_open: 'strong', em_open: 'emphasis', s_open: 'struck' } as const;

function inlineOf(token: Token | undefined): Inline[] {
  return toInline(token?.children ?? []);
}

/**
 * Marks that are nested too deeply are ignored. Within a link (`isLinked`) a formula stays as it was written: drawn, it could look like the
 * name of another place.
 */
function toInline(tokens: readonly Token[], depth = 0, isLinked = false): Inline[] {
  const content: Inline[] = [];
  const add = (piece: Inline) => {
    const last = content.at(-1);
    if (typeof piece === 'string' && typeof last === 'string') content[content.length - 1] = last + piece;
    else if (piece !== '') content.push(piece);
  };
  for (let at = 0; at < tokens.length;) {
    const token = tokens[at];
    if (token === undefined || (depth === MOST_LEVELS && token.nesting !== 0)) {
      at++;
      continue;
    }
    const end = endOf(tokens, at);
    const inside = tokens.slice(at + 1, end - 1);
    at = end;
    switch (token.type) {
      case 'strong_open':
      case 'em_open':
      case 's_open':
        add({ kind: styles[token.type], content: toInline(inside, depth + 1, isLinked) });
        break;
      case 'link_open':
        add({ kind: 'link', address: String(token.attrGet('href') ?? ''), content: toInline(inside, depth + 1, true) });
        break;
      case 'image':
        add({ kind: 'picture', address: String(token.attrGet('src') ?? ''), name: token.content });
        break;
      case 'formula':
        add(isLinked ? token.content : { kind: 'formula', text: token.content });
        break;
      case 'code_inline':
        add({ kind: 'code', text: token.content });
        break;
      case 'softbreak':
      case 'hardbreak':
        add('\n');
        break;
      default:
        add(token.content);
    }
  }
  return content;
}
