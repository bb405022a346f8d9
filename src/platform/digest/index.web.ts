import type { Digest } from './port';
import { digestBeside } from './text-worker.web';

export const digest: Digest = {
  text: async (text) => (await digestBeside({ text }))?.digest ?? '',
  async bytes(value) {
    const result = new Uint8Array(await crypto.subtle.digest('SHA-256', value as Uint8Array<ArrayBuffer>));
    return Array.from(result, (byte) => byte.toString(16).padStart(2, '0')).join('');
  },
};
