import { IDBFactory } from 'fake-indexeddb';
import { createBrowserTextStore } from '../../src/platform/text-store/indexed-db.web';
import { createMemoryTextStore } from '../../src/platform/text-store/memory';
import type { TextStore } from '../../src/platform/text-store/port';
import { createSqliteTextStore } from '../../src/platform/text-store/sqlite';
import { openNodeSqlite } from './node-sqlite';
import type { Reopen } from './platform-storage';

/** Every store of texts as far as it runs in Node. Each call gives an empty one. */
export const textStores = (newPlace: () => string): Readonly<Record<string, () => Reopen<TextStore>>> => ({
  memory() {
    const texts = new Map<string, string>();
    return () => createMemoryTextStore(texts);
  },
  browser() {
    const factory = new IDBFactory();
    return () => createBrowserTextStore(() => factory, 'texts');
  },
  device() {
    const path = newPlace();
    return () => createSqliteTextStore(() => openNodeSqlite(path));
  },
});
