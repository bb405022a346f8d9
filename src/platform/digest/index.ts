import { CryptoDigestAlgorithm, digest as digestBytes, digestStringAsync } from 'expo-crypto';
import type { Digest } from './port';

export const digest: Digest = {
  text: (value) => digestStringAsync(CryptoDigestAlgorithm.SHA256, value),
  async bytes(value) {
    const result = new Uint8Array(await digestBytes(CryptoDigestAlgorithm.SHA256, value as Uint8Array<ArrayBuffer>));
    return Array.from(result, (byte) => byte.toString(16).padStart(2, '0')).join('');
  },
};
