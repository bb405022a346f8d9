import { expect, it } from 'vitest';
import { hexOf } from './hex';
import { createSeededRandom } from './random';
import { canonicalUserMessageId, sha256Base64Url, sha256Digest, sha256Hex, sha256HexOfText } from './sha256';
import { utf8ByteLength } from './utf8';

const base64Url = (bytes: Uint8Array) =>
  btoa(String.fromCharCode(...bytes))
    .replace(/\+/g, '-')
    .replace(/\//g, '_')
    .replace(/=/g, '');
const system = async (bytes: Uint8Array<ArrayBuffer>) => new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));

it('agrees with the system’s own digest and byte count, whatever the text', async () => {
  const random = createSeededRandom(1);
  const pieces = ['a', 'é', '漢', '😀', '\ud83d', '\ude00', '\0'];
  for (let length = 0; length < 200; length++) {
    const text = Array.from({ length }, () => pieces[Math.floor(random() * pieces.length)]).join('');
    const bytes = new TextEncoder().encode(text);
    const digest = await system(bytes);
    expect([sha256HexOfText(text), sha256Hex(bytes), hexOf(sha256Digest(bytes))]).toEqual(Array(3).fill(hexOf(digest)));
    expect([sha256Base64Url(text), utf8ByteLength(text)]).toEqual([base64Url(digest), bytes.length]);
  }
});

it('names a user message as the engine does', async () => {
  const digest = await system(new TextEncoder().encode('s1\0cr_1'));
  expect(canonicalUserMessageId('s1', 'cr_1')).toBe(`u_m_${base64Url(digest).slice(0, 32)}`);
});
