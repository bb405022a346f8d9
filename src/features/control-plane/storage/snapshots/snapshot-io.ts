// What the snapshot store needs of a storage, and the phone's content cache in that role.
import type { ContentCache, ContentCacheText } from '../../../../platform/content-cache/port';

export interface SnapshotIO {
  read(key: string): Promise<string | null>;
  write(key: string, text: string): Promise<void>;
  delete(key: string): Promise<void>;
  /** SHA-256 of the text's UTF-8 bytes as 64 lower-case hexadecimal digits. */
  hash(text: string): Promise<string>;
  /** A text and its digest in one step; both null for an absent key. */
  readWithHash(key: string): Promise<{ readonly value: string | null; readonly digest: string | null }>;
  /** Lets commits follow each other, whoever makes them. */
  takeTurn<T>(commit: () => Promise<T>): Promise<T>;
  /** What proves a text, without the text. */
  inspect(key: string, startLength: number): Promise<ContentCacheText | null>;
}

export function createSnapshotIO(cache: ContentCache): SnapshotIO {
  return {
    read: (key) => cache.readContentCache(key),
    write: (key, text) => cache.writeContentCache(key, text),
    delete: (key) => cache.deleteContentCache(key),
    hash: (text) => cache.hashContentCacheValue(text),
    readWithHash: (key) => cache.readContentCacheWithHash(key),
    takeTurn: (commit) => cache.takeTurn('snapshots', commit),
    inspect: (key, startLength) => cache.inspectContentCache(key, startLength),
  };
}
