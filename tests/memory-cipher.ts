import { joinBytes } from '../lib/join-bytes';
import type { Cipher } from '../src/platform/cipher/port';

const PROOF_BYTES = 16;

/** At once: the platform's own takes real time, which a clock that is moved by hand runs away from. */
export const memoryCipher: Cipher = {
  open(sealed, key, nonce) {
    // Asked for when it is needed: pages of the browser's tests load this file, too.
    const { createDecipheriv } = process.getBuiltinModule('node:crypto');
    const decipher = createDecipheriv('aes-256-gcm', key, nonce);
    decipher.setAuthTag(sealed.subarray(-PROOF_BYTES));
    return Promise.resolve(joinBytes([decipher.update(sealed.subarray(0, -PROOF_BYTES)), decipher.final()]));
  },
};
