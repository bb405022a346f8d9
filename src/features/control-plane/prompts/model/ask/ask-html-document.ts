// A form that the engine lays out itself arrives as a structured document, never as markup that would have to be run. A document
// that breaks any rule is refused as a whole.
import { isFlag, isNameUpTo, isRecord, isTextUpTo, isWhole } from '../../../../../../lib/json';
import { hasNoLogin, readUrl } from '../../../../../../lib/read-url';
import { safeAskSvg } from './ask-svg';

export interface AskHtmlSpan {
  readonly text: string;
  readonly style?: 'strong' | 'em' | 'code';
}

export type AskHtmlBlock =
  | { readonly kind: 'text'; readonly spans: readonly AskHtmlSpan[]; readonly heading: boolean }
  | { readonly kind: 'list'; readonly items: readonly (readonly AskHtmlSpan[])[]; readonly ordered: boolean }
  | { readonly kind: 'pre'; readonly text: string }
  | { readonly kind: 'table'; readonly rows: readonly (readonly (readonly AskHtmlSpan[])[])[]; readonly headerRows: number }
  | { readonly kind: 'image'; readonly src: string; readonly alt: string }
  | { readonly kind: 'svg'; readonly markup: string; readonly alt: string }
  /** The place of the form question of that name. */
  | { readonly kind: 'field'; readonly name: string };

interface AskHtmlSection {
  readonly title: readonly AskHtmlSpan[];
  /** Drawn as a framed group. */
  readonly fieldset: boolean;
  readonly blocks: readonly AskHtmlBlock[];
}

export interface AskHtmlDocument {
  readonly version: 1;
  readonly sections: readonly AskHtmlSection[];
}

/** The largest compact JSON text of a document, in UTF-16 units. */
export const ASK_HTML_DOCUMENT_LIMIT = 50_331_648;

const SECTIONS = 256;
const BLOCKS = 2048;
const SPANS = 2048;
const ROWS = 256;
const CELLS = 128;
const TEXT_LENGTH = 32_768;
const ALT_LENGTH = 1024;
const NAME_LENGTH = 128;
const IMAGE_SOURCE_LENGTH = 14_680_064;

const IMAGE_DATA = /^data:image\/(?:png|jpeg|gif|webp|bmp|avif|heic|heif|tiff|x-icon|vnd\.microsoft\.icon|jxl);base64,/;

/** Whether an image may be shown: data of a known image type, or an address on the web without credentials in it. */
export function safeAskImageSource(src: unknown): boolean {
  if (typeof src !== 'string' || src.length > IMAGE_SOURCE_LENGTH) return false;
  const header = IMAGE_DATA.exec(src.slice(0, 64))?.[0];
  if (header !== undefined) {
    const body = src.slice(header.length).replace(/={1,2}$/, '');
    return body !== '' && !/[^A-Za-z0-9+/]/.test(body);
  }
  const url = readUrl(src);
  return url !== null && /^https?:$/.test(url.protocol) && hasNoLogin(url);
}

const isListOf = (limit: number, holds: (entry: unknown) => boolean) => (value: unknown) =>
  Array.isArray(value) && value.length <= limit && value.every(holds);

type Fields = Readonly<Record<string, (value: unknown) => boolean>>;

/** Exactly these fields, and each as it must be. */
function hasFields(value: unknown, fields: Fields): boolean {
  return (
    isRecord(value) &&
    Object.keys(value).length === Object.keys(fields).length &&
    Object.entries(fields).every(([name, holds]) => Object.hasOwn(value, name) && holds(value[name]))
  );
}

const isPlainText = isTextUpTo(TEXT_LENGTH);
const isAlt = isTextUpTo(ALT_LENGTH);
const isStyle = (value: unknown) => value === 'strong' || value === 'em' || value === 'code';
const isSpan = (value: unknown) => hasFields(value, { text: isPlainText }) || hasFields(value, { text: isPlainText, style: isStyle });
const isSpanList = isListOf(SPANS, isSpan);
const isTableRow = isListOf(CELLS, isSpanList);
const isKind = () => true;

const BLOCK: ReadonlyMap<unknown, Fields> = new Map<unknown, Fields>([
  ['text', { kind: isKind, spans: isSpanList, heading: isFlag }],
  ['list', { kind: isKind, items: isListOf(SPANS, isSpanList), ordered: isFlag }],
  ['pre', { kind: isKind, text: isPlainText }],
  ['table', { kind: isKind, rows: isListOf(ROWS, isTableRow), headerRows: isWhole }],
  ['image', { kind: isKind, src: safeAskImageSource, alt: isAlt }],
  ['svg', { kind: isKind, markup: safeAskSvg, alt: isAlt }],
  ['field', { kind: isKind, name: isNameUpTo(NAME_LENGTH) }],
]);

function isBlock(value: unknown): value is AskHtmlBlock {
  const fields = isRecord(value) ? BLOCK.get(value['kind']) : undefined;
  if (fields === undefined || !hasFields(value, fields)) return false;
  const block = value as AskHtmlBlock;
  return block.kind !== 'table' || block.headerRows <= block.rows.length;
}

const isSection = (value: unknown) => hasFields(value, { title: isSpanList, fieldset: isFlag, blocks: isListOf(BLOCKS, isBlock) });

/** The names of the places for controls, in the order of the document. */
export function askHtmlFieldNames({ sections }: AskHtmlDocument): readonly string[] {
  return sections.flatMap(({ blocks }) => blocks.flatMap((block) => (block.kind === 'field' ? [block.name] : [])));
}

/** A copy of a valid document. */
export function readAskHtmlDocument(value: unknown): AskHtmlDocument | undefined {
  if (!hasFields(value, { version: (version) => version === 1, sections: isListOf(SECTIONS, isSection) })) return undefined;
  const document = value as AskHtmlDocument;
  const names = askHtmlFieldNames(document);
  if (document.sections.reduce((sum, { blocks }) => sum + blocks.length, 0) > BLOCKS || new Set(names).size < names.length)
    return undefined;
  const text = JSON.stringify(document);
  return text.length > ASK_HTML_DOCUMENT_LIMIT ? undefined : (JSON.parse(text) as AskHtmlDocument);
}
