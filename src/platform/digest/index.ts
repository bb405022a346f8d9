import { CryptoDigestAlgorithm, digest as digestBytes, digestStringAsync } from 'expo-crypto';
import { hexOf } from '../../../lib/hex';
import type { Digest } from './port';

export const digest: Digest = {
  text: (value) => digestStringAsync(CryptoDigestAlgorithm.SHA256, value),
  async bytes(value) {
    const result = new Uint8Array(await digestBytes(CryptoDigestAlgorithm.SHA256, value as Uint8Array<ArrayBuffer>));
    return hexOf(result);
  },
};
