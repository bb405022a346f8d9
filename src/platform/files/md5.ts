// MD5 for the sides whose platform has none. It tells a changed file from an unchanged one and protects nothing.
// oxlint-disable typescript/no-non-null-assertion -- typed arrays of fixed length, read 64 times a block
import { hexOf } from '../../../lib/hex';

const SINES = Int32Array.from({ length: 64 }, (_, at) => Math.floor(Math.abs(Math.sin(at + 1)) * 4_294_967_296));
const SHIFTS = [7, 12, 17, 22, 5, 9, 14, 20, 4, 11, 16, 23, 6, 10, 15, 21];

function fold(state: Int32Array, block: DataView, from: number): void {
  let [a, b, c, d] = state as unknown as [number, number, number, number];
  for (let at = 0; at < 64; at++) {
    const round = at >> 4;
    const mixed = round === 0 ? (b & c) | (~b & d) : round === 1 ? (d & b) | (~d & c) : round === 2 ? b ^ c ^ d : c ^ (b | ~d);
    const word = round === 0 ? at : round === 1 ? (5 * at + 1) & 15 : round === 2 ? (3 * at + 5) & 15 : (7 * at) & 15;
    const sum = (a + mixed + SINES[at]! + block.getInt32(from + word * 4, true)) | 0;
    const shift = SHIFTS[round * 4 + (at & 3)]!;
    a = d;
    d = c;
    c = b;
    b = (b + ((sum << shift) | (sum >>> (32 - shift)))) | 0;
  }
  state[0]! += a;
  state[1]! += b;
  state[2]! += c;
  state[3]! += d;
}

/** The digest of the pieces one after another, as 32 lower-case hexadecimal digits. */
export function md5Hex(pieces: Iterable<Uint8Array>): string {
  const state = Int32Array.of(0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476);
  const rest = new Uint8Array(128);
  let waiting = 0;
  let length = 0;
  for (const piece of pieces) {
    length += piece.length;
    let at = 0;
    if (waiting > 0) {
      at = Math.min(64 - waiting, piece.length);
      rest.set(piece.subarray(0, at), waiting);
      waiting += at;
      if (waiting < 64) continue;
      fold(state, new DataView(rest.buffer), 0);
    }
    const view = new DataView(piece.buffer, piece.byteOffset, piece.length);
    for (; at + 64 <= piece.length; at += 64) fold(state, view, at);
    rest.set(piece.subarray(at));
    waiting = piece.length - at;
  }
  rest.fill(0, waiting);
  rest[waiting] = 128;
  const end = waiting < 56 ? 64 : 128;
  const view = new DataView(rest.buffer);
  view.setUint32(end - 8, (length * 8) >>> 0, true);
  view.setUint32(end - 4, Math.floor(length / 536_870_912), true);
  for (let at = 0; at < end; at += 64) fold(state, view, at);
  return hexOf(new Uint8Array(state.buffer));
}
