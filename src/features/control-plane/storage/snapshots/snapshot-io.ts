// What the snapshot store needs of a storage, and the phone's content cache in that role.
import type { ContentCache } from '../../../../platform/content-cache/port';

export interface SnapshotIO {
  read(key: string): Promise<string | null>;
  write(key: string, text: string): Promise<void>;
  delete(key: string): Promise<void>;
  /** Of everything that lies there, also of others. */
  keys(): Promise<readonly string[]>;
  /** SHA-256 of the text's UTF-8 bytes as 64 lower-case hexadecimal digits. */
  hash(text: string): Promise<string>;
  /** A text and its digest in one step; both null for an absent key. */
  readWithHash(key: string): Promise<{ readonly value: string | null; readonly digest: string | null }>;
  /** Lets commits follow each other, whoever makes them. */
  takeTurn<T>(commit: () => Promise<T>): Promise<T>;
}

export function createSnapshotIO(cache: ContentCache): SnapshotIO {
  return {
    read: (key) => cache.readContentCache(key),
    write: (key, text) => cache.writeContentCache(key, text),
    delete: (key) => cache.deleteContentCache(key),
    keys: () => cache.listContentCacheKeys(),
    hash: (text) => cache.hashContentCacheValue(text),
    readWithHash: (key) => cache.readContentCacheWithHash(key),
    takeTurn: (commit) => cache.takeTurn('snapshots', commit),
  };
}
