import { memoryDigest } from '../digest/memory';
import type { StorageProcess } from '../storage-faults';
import { createMemoryTextStore } from '../text-store/memory';
import { createContentCache } from './create-content-cache';
import type { ContentCache } from './port';

/** Keeps its texts in the given map, which a later process may take over. */
export function createMemoryContentCache(texts?: Map<string, string>, process?: StorageProcess): ContentCache {
  return createContentCache(createMemoryTextStore(texts, process), memoryDigest);
}
