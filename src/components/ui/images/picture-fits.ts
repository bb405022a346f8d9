import { pictureSize } from '../../../../lib/picture-size';
import { decodeBase64 } from '../../../../shared/mobile-net-core/base64';

/** More letters than stand before the size of any picture that is not written as base64. */
const BEGINNING = 200_000;

function readerOf(uri: string): Parameters<typeof pictureSize>[0] {
  const start = uri.indexOf(',') + 1;
  if (/;\s*base64\s*,$/i.test(uri.slice(0, start)))
    return (at, length) => {
      const from = start + Math.floor(at / 3) * 4;
      const group = at % 3;
      return decodeBase64(uri.slice(from, from + Math.ceil((group + length) / 3) * 4)).subarray(group, group + length);
    };
  const signs = uri
    .slice(start, start + BEGINNING)
    .replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(parseInt(code, 16)));
  return (at, length) => Uint8Array.from(signs.slice(at, at + length), (sign) => sign.charCodeAt(0));
}

/** A moving picture may have so many times fewer points. */
export const MOVING = 10;

/** Whether a picture that is given as data can be shown; false when its size cannot be read. */
export function pictureFits(uri: string, most: number): boolean {
  try {
    const { width = Infinity, height = 1, moves = false } = pictureSize(readerOf(uri)) ?? {};
    return width * height * (moves ? MOVING : 1) <= most;
  } catch {
    return false;
  }
}
