import { expect, it } from 'vitest';
import { createSeededRandom } from '../../lib/random';
import { decodeBase64, encodeBase64 } from './base64';

const random = createSeededRandom(3);

it('writes Base64 as the system does, and reads nothing else', () => {
  for (const length of [0, 1, 2, 3, 100, 6143, 6144, 6145]) {
    const sample = Uint8Array.from({ length }, () => random() * 256);
    const text = encodeBase64(sample);
    expect(text).toBe(btoa(Array.from(sample, (byte) => String.fromCharCode(byte)).join('')));
    expect(decodeBase64(text)).toEqual(sample);
  }
  expect(decodeBase64('QQ')).toEqual(Uint8Array.of(65));
  for (const text of ['QUJD\n', 'Q-_=', 'Q=Q=', '漢']) expect(() => decodeBase64(text)).toThrow('dc_chunk_bad_base64');
});
