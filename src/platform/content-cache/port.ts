/**
 * Large texts by key: the outbox, drafts and snapshots.
 *
 * Answers unit for unit the JSON text that was written, up to 16 MiB a value. A write settles once it is durable; one that
 * was cut off leaves the old value, never a torn one. Changes take effect in the order of the calls. Digests are SHA-256 of
 * the UTF-8 bytes as 64 lower-case hexadecimal digits, computed off the script thread where the platform can.
 */
export interface ContentCache {
  readContentCache(key: string): Promise<string | null>;
  writeContentCache(key: string, text: string): Promise<void>;
  /** All of them or none. */
  writeTogether(texts: ReadonlyMap<string, string>): Promise<void>;
  deleteContentCache(key: string): Promise<void>;
  /** Of all texts, in no order. */
  listContentCacheKeys(): Promise<readonly string[]>;
  /** Keys that an older store of this phone still holds. */
  listLegacyContentCacheKeys(): Promise<readonly string[]>;
  hashContentCacheValue(text: string): Promise<string>;
  readContentCacheWithHash(key: string): Promise<{ readonly value: string | null; readonly digest: string | null }>;
  /**
   * Runs work that reads and then writes. Work of the same name runs one piece after another, in the order of the calls, also
   * when another page of the app asks for it.
   */
  takeTurn<T>(name: string, work: () => Promise<T>): Promise<T>;
}
