/** Characters that become bytes at once. */
const STEP = 8192;

/** Some engines cannot write into room that is there already, which takes a tenth of the time. */
interface Encoder {
  encode(text: string): Uint8Array;
  encodeInto?(text: string, room: Uint8Array): { readonly written: number };
}

function write(encoder: Encoder, text: string, room: Uint8Array): number {
  if (encoder.encodeInto !== undefined) return encoder.encodeInto(text, room).written;
  const bytes = encoder.encode(text);
  room.set(bytes);
  return bytes.length;
}

const isFirstHalf = (code: number) => code >= 0xd800 && code < 0xdc00;

/**
 * A text's bytes in pieces of `size`, the last one the rest, so that those of a large text never lie in memory as a whole. Each
 * piece counts until the next one is asked for.
 */
export function* utf8Pieces(text: string, size: number): Generator<Uint8Array, void> {
  const encoder = new TextEncoder();
  const room = new Uint8Array(size + 3 * STEP);
  let filled = 0;
  for (let at = 0, end = 0; at < text.length; at = end) {
    end = Math.min(at + STEP, text.length);
    if (end < text.length && isFirstHalf(text.charCodeAt(end - 1))) end--;
    filled += write(encoder, text.slice(at, end), room.subarray(filled));
    while (filled >= size) {
      yield room.subarray(0, size);
      room.copyWithin(0, size, filled);
      filled -= size;
    }
  }
  if (filled > 0) yield room.subarray(0, filled);
}
