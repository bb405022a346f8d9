import type { Digest } from './port';

async function bytes(value: Uint8Array): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', value as Uint8Array<ArrayBuffer>));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

export const digest: Digest = { bytes, text: (value) => bytes(new TextEncoder().encode(value)) };
