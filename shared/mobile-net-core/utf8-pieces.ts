/** Characters that become bytes at once. */
const STEP = 8192;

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
    const bytes = encoder.encode(text.slice(at, end));
    room.set(bytes, filled);
    filled += bytes.length;
    while (filled >= size) {
      yield room.subarray(0, size);
      room.copyWithin(0, size, filled);
      filled -= size;
    }
  }
  if (filled > 0) yield room.subarray(0, filled);
}
