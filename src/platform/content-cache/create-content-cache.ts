import { createKeyedQueue } from '../../../lib/serial-queue';
import type { Digest } from '../digest/port';
import type { TextStore } from '../text-store/port';
import type { ContentCache } from './port';

export function createContentCache(texts: TextStore, digest: Pick<Digest, 'text'>): ContentCache {
  return {
    readContentCache: texts.get,
    writeContentCache: texts.set,
    writeTogether: texts.setAll,
    deleteContentCache: texts.delete,
    listContentCacheKeys: texts.keys,
    // No build of this app has kept its texts anywhere else.
    listLegacyContentCacheKeys: () => Promise.resolve([]),
    hashContentCacheValue: digest.text,
    takeTurn: createKeyedQueue<string>().run,
    async readContentCacheWithHash(key) {
      const value = await texts.get(key);
      return { value, digest: value === null ? null : await digest.text(value) };
    },
  };
}
