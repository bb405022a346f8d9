import { sha256HexOfText } from '../../../lib/sha256';
import { createStorageProcess } from '../storage-faults';
import type { ContentCache } from './port';

/** Keeps its texts in the given map, which a later process may take over. */
export function createMemoryContentCache(texts = new Map<string, string>(), process = createStorageProcess()): ContentCache {
  const readContentCache = (key: string) => process.call('read', key, () => texts.get(key) ?? null);
  return {
    readContentCache,
    async writeContentCache(key, text) {
      await process.call('change', key, () => texts.set(key, text));
    },
    async deleteContentCache(key) {
      await process.call('change', key, () => texts.delete(key));
    },
    listLegacyContentCacheKeys: () => Promise.resolve([]),
    hashContentCacheValue: (text) => Promise.resolve(sha256HexOfText(text)),
    async readContentCacheWithHash(key) {
      const value = await readContentCache(key);
      return { value, digest: value === null ? null : sha256HexOfText(value) };
    },
  };
}
