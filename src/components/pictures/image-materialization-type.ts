// Which kind of picture something is, so that others can open its copy.
import { tellUser } from '../../../lib/coded-error';
import { hexOf } from '../../../lib/hex';
import { entryOf } from '../../../lib/records';
import { pictureTexts as texts } from './texts';

const endings: Readonly<Record<string, string>> = {
  'image/jpeg': 'jpg',
  'image/png': 'png',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/bmp': 'bmp',
  'image/heic': 'heic',
  'image/heif': 'heif',
  'image/avif': 'avif',
  'image/svg+xml': 'svg',
  'image/tiff': 'tiff',
  'image/x-icon': 'ico',
};

/** By the first bytes, as hexadecimal digits. */
const signs: readonly (readonly [string, RegExp])[] = [
  ['image/png', /^89504e470d0a1a0a/],
  ['image/jpeg', /^ffd8ff/],
  ['image/gif', /^47494638(37|39)61/],
  ['image/webp', /^52494646.{8}57454250/],
  ['image/bmp', /^424d/],
];

/** What the bytes say counts more than what they were called. */
export function imageMaterializationType(declared: string, bytes?: Uint8Array): { readonly mimeType: string; readonly ending: string } {
  const start = hexOf(bytes?.subarray(0, 12) ?? new Uint8Array());
  const found = signs.find(([, sign]) => sign.test(start))?.[0];
  const mimeType = found ?? (declared.split(';')[0] ?? '').trim().toLowerCase();
  const ending = entryOf(endings, mimeType);
  if (ending === undefined) throw tellUser(texts.unknownFormat);
  return { mimeType, ending };
}

/** Plain letters only: other apps make of it what they like. */
export function tempFileName(name: string, ending: string, now: number): string {
  const base = name
    .slice(0, 200)
    .replace(/[^\w-]+/g, '_')
    .replace(/^_+|_+$/g, '')
    .slice(0, 60);
  return `orvo-img-${base || 'image'}-${now}.${ending}`;
}
