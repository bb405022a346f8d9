import { unzlibSync } from 'fflate';
import { decodeQR } from 'qr/decode.js';
import { expect, it } from 'vitest';
import { qrCodePng } from './qr-code';

it('saves a picture that a scanner reads', () => {
  const value = 'https://pay.example/订单?id=7';
  const png = qrCodePng(value);
  const view = new DataView(png.buffer);
  const side = view.getUint32(16);
  // Signature 8, header 25, palette 18; then the length of the packed lines, and their name.
  const lines = unzlibSync(png.subarray(59, 59 + view.getUint32(51)));
  const pixels = new Uint8ClampedArray(side * side * 4);
  for (let at = 0; at < side * side; at++) {
    const x = at % side;
    const line = Math.floor(at / side) * (lines.length / side);
    const isDark = ((lines[line + 1 + (x >> 3)] ?? 0) & (0x80 >> (x & 7))) !== 0;
    pixels.set([isDark ? 0 : 255, isDark ? 0 : 255, isDark ? 0 : 255, 255], at * 4);
  }
  expect(decodeQR({ data: pixels, width: side, height: side })).toBe(value);
});
