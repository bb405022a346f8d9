// A code for another phone's camera as it is drawn and as a picture: the same squares in both.
import { encodeQR } from 'qr';
import { joinBytes } from '../../../../lib/join-bytes';

/** Codes are dark on white in both palettes: scanners expect it. */
export const DARK = '#0B0B11';

/** White around a code, in its own squares, as scanners want it. */
const QUIET = 4;
const PIXELS_PER_SQUARE = 10;

const squaresOf = (value: string) => encodeQR(value, 'raw', { ecc: 'medium', border: QUIET });

/** One path over a field of `size` by `size`. */
export function qrCodePath(value: string): { readonly size: number; readonly path: string } {
  const rows = squaresOf(value)
    .slice(QUIET, -QUIET)
    .map((row) => row.slice(QUIET, -QUIET));
  const path = rows.flatMap((row, y) => row.map((dark, x) => (dark ? `M${x} ${y}h1v1h-1z` : ''))).join('');
  return { size: rows.length, path };
}

/** A PNG of two colours, one bit for each pixel. */
export function qrCodePng(value: string): Uint8Array {
  const rows = squaresOf(value);
  const side = rows.length * PIXELS_PER_SQUARE;
  const lineLength = 1 + Math.ceil(side / 8);
  const pixels = new Uint8Array(lineLength * side);
  for (let y = 0; y < side; y++) {
    const row = rows[Math.floor(y / PIXELS_PER_SQUARE)] ?? [];
    for (let x = 0; x < side; x++) {
      const place = y * lineLength + 1 + (x >> 3);
      if (row[Math.floor(x / PIXELS_PER_SQUARE)] === true) pixels[place] = (pixels[place] ?? 0) | (0x80 >> (x & 7));
    }
  }
  const header = new Uint8Array(13);
  const view = new DataView(header.buffer);
  view.setUint32(0, side);
  view.setUint32(4, side);
  header.set([1, 3, 0, 0, 0], 8); // one bit, by palette
  const dark = [1, 3, 5].map((at) => parseInt(DARK.slice(at, at + 2), 16));
  const chunks = [
    Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a),
    chunk('IHDR', header),
    chunk('PLTE', Uint8Array.of(255, 255, 255, ...dark)),
    chunk('IDAT', asTheyAre(pixels)),
    chunk('IEND', new Uint8Array()),
  ];
  return joinBytes(chunks);
}

const MOST_OF_A_BLOCK = 65_535;

/** The lines as a PNG wants them, without making them smaller: a library for that would weigh more than all codes that are ever saved. */
function asTheyAre(lines: Uint8Array): Uint8Array {
  const parts: Uint8Array[] = [Uint8Array.of(0x78, 0x01)];
  for (let at = 0; at < lines.length; at += MOST_OF_A_BLOCK) {
    const block = lines.subarray(at, at + MOST_OF_A_BLOCK);
    const head = new DataView(new ArrayBuffer(5));
    head.setUint8(0, at + block.length === lines.length ? 1 : 0);
    head.setUint16(1, block.length, true);
    head.setUint16(3, ~block.length, true);
    parts.push(new Uint8Array(head.buffer), block);
  }
  let [low, high] = [1, 0];
  for (const byte of lines) {
    low = (low + byte) % 65_521;
    high = (high + low) % 65_521;
  }
  return joinBytes([...parts, Uint8Array.of(high >> 8, high, low >> 8, low)]);
}

function chunk(name: string, data: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(data.length + 12);
  const view = new DataView(bytes.buffer);
  view.setUint32(0, data.length);
  bytes.set(new TextEncoder().encode(name), 4);
  bytes.set(data, 8);
  view.setUint32(data.length + 8, checksum(bytes.subarray(4, data.length + 8)));
  return bytes;
}

function checksum(bytes: Uint8Array): number {
  let sum = ~0;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0);
  }
  return ~sum >>> 0;
}
