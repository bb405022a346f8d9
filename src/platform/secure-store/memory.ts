import { createStorageProcess } from '../storage-faults';
import { requireSecureKey } from './key';
import type { SecureStore } from './port';

/** Keeps its values in the given map, which a later process may take over. */
export function createMemorySecureStore(values = new Map<string, string>(), process = createStorageProcess()): SecureStore {
  return {
    async get(key) {
      requireSecureKey(key);
      return process.call('read', key, () => values.get(key) ?? null);
    },
    async set(key, value) {
      requireSecureKey(key);
      await process.call('change', key, () => values.set(key, value));
    },
    async delete(key) {
      requireSecureKey(key);
      await process.call('change', key, () => values.delete(key));
    },
  };
}
