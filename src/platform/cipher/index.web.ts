import type { Cipher } from './port';

export const cipher: Cipher = {
  async open(sealed, key, nonce) {
    const own = await crypto.subtle.importKey('raw', key as Uint8Array<ArrayBuffer>, 'AES-GCM', false, ['decrypt']);
    const settings = { name: 'AES-GCM', iv: nonce as Uint8Array<ArrayBuffer> };
    return new Uint8Array(await crypto.subtle.decrypt(settings, own, sealed as Uint8Array<ArrayBuffer>));
  },
};
