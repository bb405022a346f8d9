import { codedError } from '../../../lib/coded-error';
import type { TextStore } from '../text-store/port';
import type { SecureStore } from './port';

/** What the phone's secure store refuses, every side refuses. */
function check(key: string): string {
  if (!/^[\w.-]+$/.test(key)) throw codedError('secure_store_key_invalid');
  return key;
}

export function createSecureStore(texts: Pick<TextStore, 'get' | 'set' | 'delete'>): SecureStore {
  return {
    get: async (key) => texts.get(check(key)),
    set: async (key, value) => texts.set(check(key), value),
    delete: async (key) => texts.delete(check(key)),
  };
}
