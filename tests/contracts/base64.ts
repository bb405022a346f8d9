/*
 * Holds the project's Base64 coder against the engine's own btoa, decodes each text back to its
 * bytes, and then checks which irregular texts are accepted and which are refused. The sample
 * bytes come from a seeded generator, so each run and each engine sees the same ones.
 */
import { createSeededRandom } from '../../lib/random';
import { decodeBase64, encodeBase64 } from '../../shared/mobile-net-core/base64';
import { fails, same, type Contract } from './contract';

/** On every script engine: newer ones have a Base64 of their own, which is used. */
export const base64Contract: Contract<void> = {
  async 'writes Base64 as the system does, and reads nothing else'() {
    const random = createSeededRandom(3);
    // Lengths 1, 2 and 3 end in two, one and no padding signs, and 0 gives an empty text. 6143 to
    // 6145 step across 6144, a multiple of 3.
    for (const length of [0, 1, 2, 3, 100, 6143, 6144, 6145]) {
      const sample = Uint8Array.from({ length }, () => random() * 256);
      const text = encodeBase64(sample);
      same(text, btoa(Array.from(sample, (byte) => String.fromCharCode(byte)).join('')));
      same([...decodeBase64(text)], [...sample]);
    }
    // Missing padding is accepted: QQ decodes to the single byte 65, as QQ== would.
    same([...decodeBase64('QQ')], [65]);
    // In turn: a line break, a letter of the URL alphabet, padding in the middle, and a character
    // outside ASCII. Each has to fail with the same code.
    for (const text of ['QUJD\n', 'Q-_=', 'Q=Q=', '漢'])
      same(String(await fails(() => decodeBase64(text))), 'CodedError: dc_chunk_bad_base64');
  },
};
