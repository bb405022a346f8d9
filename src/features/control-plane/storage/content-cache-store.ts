// The one store behind the small state: large or delicate records lie in the content cache, everything else under raw keys.
//
// The raw keys are also where an older version kept the large records. A read finds them there and moves them, and one
// migration per start moves the rest. A record in the content cache always wins over its old copy.
import { createKeyedQueue } from '../../../../lib/serial-queue';
import type { ContentCache } from '../../../platform/content-cache/port';
import { isLegacySecureStoreKey } from './secure-store-key';
import type { SecureStoreRaw } from './secure-store-raw';

export type RawKeys = Pick<SecureStoreRaw, 'read' | 'write' | 'delete'>;

export const OUTBOX_KEY = 'orvo.mobile.outbox.v1';
/** Begins the names of lists that could not be understood. */
export const OUTBOX_ASIDE = 'orvo.mobile.outbox-aside.';

const contentKeys: readonly string[] = [OUTBOX_KEY, 'orvo.mobile.snapshot-index.v1', 'orvo.mobile.app-icons'];
const contentPrefixes: readonly string[] = [
  OUTBOX_ASIDE,
  'orvo.mobile.conv-list.',
  'orvo.mobile.session-page.',
  'orvo.mobile.agent-catalog.',
  'orvo.mobile.snapshot.v1.',
  'orvo.mobile.snapshot-manifest.v1.',
  'orvo.mobile.draft.v1.',
  'orvo.mobile.draft-leases.v1.',
];

function isContentCacheKey(key: string): boolean {
  return contentKeys.includes(key) || contentPrefixes.some((prefix) => key.startsWith(prefix));
}

export class ContentCacheStore {
  readonly #cache: ContentCache;
  readonly #legacy: RawKeys;
  readonly #queues = createKeyedQueue<string>();
  readonly #cleared = new Set<string>();
  #migration: Promise<number> | undefined;

  constructor(cache: ContentCache, legacy: RawKeys) {
    this.#cache = cache;
    this.#legacy = legacy;
  }

  async read(key: string): Promise<string | null> {
    if (!isContentCacheKey(key)) return this.#legacy.read(key);
    return this.#queues.run(key, async () => {
      let absent = false;
      try {
        const text = await this.#cache.readContentCache(key);
        if (text !== null) return text;
        absent = true;
      } catch (error) {
        // An older outbox in its place would send prompts twice.
        if (key === OUTBOX_KEY) throw error;
      }
      const old = await this.#readLegacy(key);
      if (old !== null && absent) await this.#adopt(key, old).catch(() => undefined);
      return old;
    });
  }

  async write(key: string, value: string): Promise<void> {
    if (!isContentCacheKey(key)) return this.#legacy.write(key, value);
    return this.#queues.run(key, async () => {
      await this.#cache.writeContentCache(key, value);
      await this.#clearLegacy(key).catch(() => undefined);
    });
  }

  async delete(key: string): Promise<void> {
    if (!isContentCacheKey(key)) return this.#legacy.delete(key);
    return this.#queues.run(key, async () => {
      await this.#cache.deleteContentCache(key);
      await this.#clearLegacy(key);
      // Most names never come again.
      this.#cleared.delete(key);
    });
  }

  /** Moves what the older place still holds and answers how many records there were. Runs once per start; later calls share it. */
  migrate(): Promise<number> {
    this.#migration ??= this.#migrateAll().catch(() => 0);
    return this.#migration;
  }

  async #migrateAll(): Promise<number> {
    let count = 0;
    for (const key of new Set(await this.#cache.listLegacyContentCacheKeys())) {
      if (isContentCacheKey(key) && (await this.#queues.run(key, () => this.#migrateOne(key)).catch(() => false))) count++;
    }
    return count;
  }

  async #migrateOne(key: string): Promise<boolean> {
    const old = await this.#readLegacy(key);
    if (old === null) return false;
    if ((await this.#cache.readContentCache(key)) === null) await this.#cache.writeContentCache(key, old);
    await this.#clearLegacy(key);
    return true;
  }

  async #adopt(key: string, old: string): Promise<void> {
    await this.#cache.writeContentCache(key, old);
    await this.#clearLegacy(key);
  }

  /** The secure store never held such a record under a key that it does not take. */
  async #readLegacy(key: string): Promise<string | null> {
    return isLegacySecureStoreKey(key) ? this.#legacy.read(key) : null;
  }

  async #clearLegacy(key: string): Promise<void> {
    if (this.#cleared.has(key)) return;
    if (isLegacySecureStoreKey(key)) await this.#legacy.delete(key);
    this.#cleared.add(key);
  }
}
