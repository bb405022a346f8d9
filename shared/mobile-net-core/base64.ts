// Standard Base64, the same on every script engine. The decoder takes nothing outside the alphabet but "=" at the end.
import { codedError } from '../../lib/coded-error';

const ALPHABET = Uint8Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/', (sign) => sign.charCodeAt(0));
const VALUES = new Int8Array(128).fill(-1);
ALPHABET.forEach((code, value) => {
  VALUES[code] = value;
});

/** What newer engines do themselves, several times as fast. Theirs passes over blanks. */
const native = Uint8Array.prototype as {
  readonly toBase64?: () => string;
  readonly setFromBase64?: (text: string, options: { readonly lastChunkHandling: 'loose' }) => { readonly written: number };
};

/** Bytes that become text at once: as many as a call takes arguments without trouble. */
const SLICE = 6144;

export function encodeBase64(bytes: Uint8Array): string {
  if (native.toBase64 !== undefined) return native.toBase64.call(bytes);
  const codes = new Uint8Array(Math.ceil(Math.min(SLICE, bytes.length) / 3) * 4);
  let text = '';
  for (let from = 0; from < bytes.length; from += SLICE) {
    const end = Math.min(from + SLICE, bytes.length);
    let filled = 0;
    for (let at = from; at < end; at += 3) {
      // Past the end of an array there is nothing, which counts as 0 here.
      const triple = ((bytes[at] as number) << 16) | ((bytes[at + 1] as number) << 8) | (bytes[at + 2] as number);
      codes[filled++] = ALPHABET[triple >> 18] as number;
      codes[filled++] = ALPHABET[(triple >> 12) & 63] as number;
      codes[filled++] = ALPHABET[(triple >> 6) & 63] as number;
      codes[filled++] = ALPHABET[triple & 63] as number;
    }
    text += String.fromCharCode.apply(null, codes.subarray(0, filled) as unknown as number[]);
  }
  const padding = (3 - (bytes.length % 3)) % 3;
  return padding === 0 ? text : text.slice(0, -padding) + '='.repeat(padding);
}

function withoutPadding(text: string): number {
  let length = text.length;
  while (length > 0 && text.charCodeAt(length - 1) === 61) length--;
  return length;
}

/** How many bytes a text stands for. */
export const base64Length = (text: string): number => Math.floor((withoutPadding(text) * 3) / 4);

/** Into `room` if the bytes fit there: new room for each text takes more time than filling it. */
export function decodeBase64(text: string, room?: Uint8Array): Uint8Array {
  const length = withoutPadding(text);
  const size = Math.floor((length * 3) / 4);
  const bytes = room !== undefined && room.length >= size ? room : new Uint8Array(size);
  if (native.setFromBase64 !== undefined && length % 4 !== 1 && !/\s/.test(text)) {
    try {
      return bytes.subarray(0, native.setFromBase64.call(bytes, text.slice(0, length), { lastChunkHandling: 'loose' }).written);
    } catch {
      throw codedError('dc_chunk_bad_base64');
    }
  }
  let held = 0;
  let bits = 0;
  let filled = 0;
  for (let at = 0; at < length; at++) {
    const value = VALUES[text.charCodeAt(at)] ?? -1;
    if (value < 0) throw codedError('dc_chunk_bad_base64');
    held = ((held << 6) | value) & 0xffff;
    bits += 6;
    if (bits < 8) continue;
    bits -= 8;
    bytes[filled++] = held >> bits;
  }
  return bytes.subarray(0, filled);
}
