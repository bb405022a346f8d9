// SHA-256 in the script: for keys, ids and short texts. Large texts go through the platform's digest.
//
// A text is read character by character: making a byte array of it first costs as much again on the phone.
// oxlint-disable typescript/no-non-null-assertion -- typed arrays of fixed length, read 64 times a block

/** The tables and buffers are the function's own: engines read those faster than a module's. */
function createDigester() {
  const constants = new Int32Array(64);
  const initial = new Int32Array(8);
  {
    const fraction = (value: number) => ((value - Math.floor(value)) * 4_294_967_296) | 0;
    for (let candidate = 2, found = 0; found < 64; candidate++) {
      let prime = true;
      for (let divisor = 2; divisor * divisor <= candidate; divisor++) if (candidate % divisor === 0) prime = false;
      if (!prime) continue;
      if (found < 8) initial[found] = fraction(Math.sqrt(candidate));
      constants[found++] = fraction(Math.cbrt(candidate));
    }
  }

  const words = new Int32Array(64);
  /** The block being filled; a character may reach 3 bytes over its end. */
  const block = new Uint8Array(72);
  /** The eight words of the digest in work, or of the last one. */
  const state = new Int32Array(8);

  /** Folds the block into the state. */
  function fold(): void {
    const w = words;
    const k = constants;
    const m = block;
    for (let at = 0, from = 0; at < 16; at++, from += 4)
      w[at] = (m[from]! << 24) | (m[from + 1]! << 16) | (m[from + 2]! << 8) | m[from + 3]!;
    for (let at = 16; at < 64; at++) {
      const near = w[at - 15]!;
      const last = w[at - 2]!;
      const small0 = ((near >>> 7) | (near << 25)) ^ ((near >>> 18) | (near << 14)) ^ (near >>> 3);
      const small1 = ((last >>> 17) | (last << 15)) ^ ((last >>> 19) | (last << 13)) ^ (last >>> 10);
      w[at] = (w[at - 16]! + small0 + w[at - 7]! + small1) | 0;
    }
    let a = state[0]!;
    let b = state[1]!;
    let c = state[2]!;
    let d = state[3]!;
    let e = state[4]!;
    let f = state[5]!;
    let g = state[6]!;
    let h = state[7]!;
    for (let at = 0; at < 64; at++) {
      const big1 = ((e >>> 6) | (e << 26)) ^ ((e >>> 11) | (e << 21)) ^ ((e >>> 25) | (e << 7));
      const first = (h + big1 + (g ^ (e & (f ^ g))) + k[at]! + w[at]!) | 0;
      const big0 = ((a >>> 2) | (a << 30)) ^ ((a >>> 13) | (a << 19)) ^ ((a >>> 22) | (a << 10));
      const second = (big0 + ((a & b) | (c & (a | b)))) | 0;
      h = g;
      g = f;
      f = e;
      e = (d + first) | 0;
      d = c;
      c = b;
      b = a;
      a = (first + second) | 0;
    }
    state[0] = (state[0]! + a) | 0;
    state[1] = (state[1]! + b) | 0;
    state[2] = (state[2]! + c) | 0;
    state[3] = (state[3]! + d) | 0;
    state[4] = (state[4]! + e) | 0;
    state[5] = (state[5]! + f) | 0;
    state[6] = (state[6]! + g) | 0;
    state[7] = (state[7]! + h) | 0;
  }

  /** Closes the message: `filled` bytes wait in the block, `folded` bytes went before. */
  function finish(filled: number, folded: number): void {
    block[filled] = 128;
    if (filled >= 56) {
      block.fill(0, filled + 1, 64);
      fold();
      block.fill(0, 0, 64);
    } else block.fill(0, filled + 1, 64);
    let bits = (folded + filled) * 8;
    for (let at = 63; bits > 0; at--) {
      block[at] = bits % 256;
      bits = Math.floor(bits / 256);
    }
    fold();
  }

  function digestText(text: string): void {
    const { length } = text;
    const m = block;
    let at = 0;
    let filled = 0;
    let folded = 0;
    state.set(initial);
    while (at < length) {
      while (filled < 64 && at < length) {
        let code = text.charCodeAt(at++);
        if (code < 0x80) {
          m[filled++] = code;
          continue;
        }
        if (code < 0x800) {
          m[filled++] = 0xc0 | (code >> 6);
          m[filled++] = 0x80 | (code & 63);
          continue;
        }
        if (code >= 0xd800 && code < 0xe000) {
          const next = code < 0xdc00 && at < length ? text.charCodeAt(at) : 0;
          if (next >= 0xdc00 && next < 0xe000) {
            at++;
            code = 0x10000 + ((code & 1023) << 10) + (next & 1023);
            m[filled++] = 0xf0 | (code >> 18);
            m[filled++] = 0x80 | ((code >> 12) & 63);
            m[filled++] = 0x80 | ((code >> 6) & 63);
            m[filled++] = 0x80 | (code & 63);
            continue;
          }
          code = 0xfffd;
        }
        m[filled++] = 0xe0 | (code >> 12);
        m[filled++] = 0x80 | ((code >> 6) & 63);
        m[filled++] = 0x80 | (code & 63);
      }
      if (filled >= 64) {
        fold();
        folded += 64;
        filled -= 64;
        block.copyWithin(0, 64);
      }
    }
    finish(filled, folded);
  }

  function digestBytes(bytes: Uint8Array): void {
    state.set(initial);
    const whole = bytes.length - (bytes.length % 64);
    for (let at = 0; at < whole; at += 64) {
      block.set(bytes.subarray(at, at + 64));
      fold();
    }
    block.set(bytes.subarray(whole));
    finish(bytes.length - whole, whole);
  }

  return { state, digestText, digestBytes };
}

const { state, digestText, digestBytes } = createDigester();

const toHex = () => Array.from(state, (word) => (word >>> 0).toString(16).padStart(8, '0')).join('');

export function sha256Digest(bytes: Uint8Array): Uint8Array {
  digestBytes(bytes);
  const digest = new Uint8Array(32);
  state.forEach((word, index) => {
    for (let byte = 0; byte < 4; byte++) digest[index * 4 + byte] = word >>> (24 - byte * 8);
  });
  return digest;
}

/** The digest of bytes as 64 lower-case hexadecimal digits. */
export function sha256Hex(bytes: Uint8Array): string {
  digestBytes(bytes);
  return toHex();
}

/** The digest of a text's UTF-8 bytes as 64 lower-case hexadecimal digits. */
export function sha256HexOfText(text: string): string {
  digestText(text);
  return toHex();
}

const ALPHABET = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';

/** The digest of a text's UTF-8 bytes in URL-safe Base64 without padding: 43 characters. */
export function sha256Base64Url(text: string): string {
  digestText(text);
  let result = '';
  for (let sextet = 0; sextet < 43; sextet++) {
    const bit = sextet * 6;
    const word = state[bit >> 5]!;
    const shift = 26 - (bit & 31);
    const value = shift >= 0 ? word >>> shift : (word << -shift) | ((state[(bit >> 5) + 1] ?? 0) >>> (32 + shift));
    result += ALPHABET[value & 63];
  }
  return result;
}

/** The id that the engine gives to the user message of a prompt; 36 characters. */
export function canonicalUserMessageId(sessionId: string, clientRequestId: string): string {
  return `u_m_${sha256Base64Url(`${sessionId}\0${clientRequestId}`).slice(0, 32)}`;
}

/** A digest as it is written: 64 small hexadecimal digits. */
export const isSha256 = (value: unknown): value is string => typeof value === 'string' && /^[0-9a-f]{64}$/.test(value);

/** A digest that says what it is: "sha256:" comes before the digits. */
export const isNamedSha256 = (value: unknown): value is string => typeof value === 'string' && /^sha256:[0-9a-f]{64}$/.test(value);
