import { hexOf } from '../../../lib/hex';
import { sha256HexOfText } from '../../../lib/sha256';
import type { Digest } from './port';
import { digestBeside } from './text-worker.web';

/** So short a text is done before a worker would even hear of it. */
const SHORT = 4096;

export const digest: Digest = {
  text: async (text) => (text.length <= SHORT ? sha256HexOfText(text) : digestBeside(text)),
  async bytes(value) {
    const result = new Uint8Array(await crypto.subtle.digest('SHA-256', value as Uint8Array<ArrayBuffer>));
    return hexOf(result);
  },
};
