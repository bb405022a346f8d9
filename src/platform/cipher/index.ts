import { aesDecryptAsync, AESEncryptionKey, AESSealedData } from 'expo-crypto';
import type { Cipher } from './port';

const PROOF_BYTES = 16;
/** The package's types leave it out where they tell of the browser. */
const keys = AESEncryptionKey as unknown as { import(bytes: Uint8Array): Promise<AESEncryptionKey> };

export const cipher: Cipher = {
  async open(sealed, key, nonce) {
    const opened = await aesDecryptAsync(AESSealedData.fromParts(nonce, sealed, PROOF_BYTES), await keys.import(key));
    // On some phones the room for the proof is still there behind it.
    return opened.subarray(0, sealed.length - PROOF_BYTES);
  },
};
