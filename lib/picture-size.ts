// How many points a picture has, and whether it moves, from its file: before anything unpacks it.

/** Of the file, from `at` on; fewer at its end. */
type Read = (at: number, length: number) => Uint8Array;
interface PictureSize {
  readonly width: number;
  readonly height: number;
  /** It is unpacked anew for as long as it is shown. */
  readonly moves?: boolean;
}

/** Nothing that was made to be looked at has more of them in front of its first picture. */
const MOST_PARTS = 1000;

const numberAt = (bytes: Uint8Array, at: number, length: number, isLittle = false) => {
  const part = Array.from(bytes.subarray(at, at + length));
  return (isLittle ? part.reverse() : part).reduce((sum, byte) => sum * 256 + byte, 0);
};
const wordsAt = (bytes: Uint8Array, at: number, length: number) => String.fromCharCode(...bytes.subarray(at, at + length));

function ofJpeg(read: Read): PictureSize | undefined {
  let at = 2;
  for (let parts = 0; parts < MOST_PARTS; parts++) {
    const part = read(at, 9);
    const [start, kind = 0] = part;
    if (start !== 0xff || part.length < 9) return undefined;
    const isFrame = kind >= 0xc0 && kind <= 0xcf && kind !== 0xc4 && kind !== 0xc8 && kind !== 0xcc;
    if (isFrame) return { width: numberAt(part, 7, 2), height: numberAt(part, 5, 2) };
    // Some fill the room between two parts, and a few kinds are no longer than their name.
    const isBare = kind === 0x01 || (kind >= 0xd0 && kind <= 0xd7);
    at += kind === 0xff ? 1 : isBare ? 2 : 2 + numberAt(part, 2, 2);
  }
  return undefined;
}

/** A moving one says so in front of its points. */
function ofPng(read: Read): PictureSize {
  const head = read(16, 8);
  let kind = '';
  for (let [at, parts] = [8, 0]; parts < MOST_PARTS && kind !== 'acTL' && kind !== 'IDAT'; parts++) {
    const part = read(at, 8);
    if (part.length < 8) break;
    kind = wordsAt(part, 4, 4);
    at += 12 + numberAt(part, 0, 4);
  }
  return { width: numberAt(head, 0, 4), height: numberAt(head, 4, 4), moves: kind !== 'IDAT' };
}

const GIF_HEAD = 13;

/** Its first picture may be larger than the file says of the whole. */
function ofGif(read: Read): PictureSize | undefined {
  const head = read(0, GIF_HEAD);
  const tableOf = (flags = 0) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);
  let at = GIF_HEAD + tableOf(head[10]);
  let parts = 0;
  while (read(at, 1)[0] === 0x21) {
    at += 2;
    for (let [length = 0] = read(at, 1); length > 0 && parts < MOST_PARTS; [length = 0] = read(at, 1)) {
      at += length + 1;
      parts++;
    }
    at++;
  }
  if (parts === MOST_PARTS) return undefined;
  const first = read(at, 9);
  const side = (place: number) =>
    Math.max(numberAt(head, 6 + place, 2, true), numberAt(first, 1 + place, 2, true) + numberAt(first, 5 + place, 2, true));
  return { width: side(0), height: side(2), moves: true };
}

function ofWebp(bytes: Uint8Array): PictureSize {
  const kind = wordsAt(bytes, 12, 4);
  if (kind === 'VP8X')
    return {
      width: numberAt(bytes, 24, 3, true) + 1,
      height: numberAt(bytes, 27, 3, true) + 1,
      moves: ((bytes[20] ?? 0) & 2) > 0,
    };
  if (kind !== 'VP8L') return { width: numberAt(bytes, 26, 2, true) & 0x3fff, height: numberAt(bytes, 28, 2, true) & 0x3fff };
  const both = numberAt(bytes, 21, 4, true);
  return { width: (both & 0x3fff) + 1, height: ((both >>> 14) & 0x3fff) + 1 };
}

const FIRST = 4096;
const SIZE_IN_AVIF = 16;

/** It holds the sizes of all its pictures, small ones too, and wherever it likes. */
function ofAvif(read: Read): PictureSize | undefined {
  let largest: PictureSize | undefined;
  let bytes = read(0, FIRST);
  for (let from = 0; bytes.length >= SIZE_IN_AVIF; bytes = read(from, FIRST)) {
    const text = wordsAt(bytes, 0, bytes.length);
    for (let at = text.indexOf('ispe'); at >= 0 && at + SIZE_IN_AVIF <= bytes.length; at = text.indexOf('ispe', at + 1)) {
      const found = { width: numberAt(bytes, at + 8, 4), height: numberAt(bytes, at + 12, 4) };
      if (largest === undefined || found.width * found.height > largest.width * largest.height) largest = found;
    }
    from += bytes.length - SIZE_IN_AVIF + 1;
  }
  return largest;
}

/** Undefined for what is none of the kinds that browsers and phones show, or is cut off before it says so. */
export function pictureSize(read: Read): PictureSize | undefined {
  const bytes = read(0, FIRST);
  const words = wordsAt(bytes, 0, 12);
  if (words.startsWith('\x89PNG')) return ofPng(read);
  if (words.startsWith('\xff\xd8')) return ofJpeg(read);
  if (words.startsWith('GIF8')) return ofGif(read);
  if (words.startsWith('RIFF') && words.endsWith('WEBP')) return ofWebp(bytes);
  if (words.slice(4, 8) === 'ftyp') return ofAvif(read);
  if (words.startsWith('BM')) {
    const isOld = numberAt(bytes, 14, 4, true) === 12;
    const side = (place: number) => Math.abs(isOld ? numberAt(bytes, 18 + place / 2, 2, true) : numberAt(bytes, 18 + place, 4, true) | 0);
    return { width: side(0), height: side(4) };
  }
  // No picture in an icon file is larger.
  return words.startsWith('\0\0\x01\0') ? { width: 256, height: 256 } : undefined;
}
