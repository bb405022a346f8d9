const PLAIN_FROM = 256;
const NOT_PLAIN = /[\u0080-\uffff]/;

/** How many bytes a text takes in UTF-8. Every byte limit of the system counts this way. */
export function utf8ByteLength(text: string): number {
  let bytes = text.length;
  // Most long texts are plain, and the engine sees that faster by itself.
  if (bytes > PLAIN_FROM && !NOT_PLAIN.test(text)) return bytes;
  for (let at = 0; at < text.length; at++) {
    const code = text.charCodeAt(at);
    if (code < 0x80) continue;
    bytes += code < 0x800 ? 1 : 2;
    // A surrogate pair is two units and four bytes.
    if (code >= 0xd800 && code < 0xdc00 && (text.charCodeAt(at + 1) & 0xfc00) === 0xdc00) at++;
  }
  return bytes;
}

/** Whether a text takes more than `limit` bytes in UTF-8. Counts only when the number of characters leaves it open. */
export function exceedsUtf8(text: string, limit: number): boolean {
  return text.length > limit || (text.length * 3 > limit && utf8ByteLength(text) > limit);
}
