import { createStorageProcess } from '../storage-faults';
import type { TextStore } from './port';

/** Keeps its texts in the given map, which a later process may take over. */
export function createMemoryTextStore(texts = new Map<string, string>(), process = createStorageProcess()): TextStore {
  return {
    get: (key) => process.call('read', key, () => texts.get(key) ?? null),
    async set(key, text) {
      await process.call('change', key, () => texts.set(key, text));
    },
    async setAll(all) {
      await process.call('change', [...all.keys()].join(' '), () => {
        for (const [key, text] of all) texts.set(key, text);
      });
    },
    async delete(key) {
      await process.call('change', key, () => texts.delete(key));
    },
    keys: () => process.call('read', '', () => [...texts.keys()]),
  };
}
