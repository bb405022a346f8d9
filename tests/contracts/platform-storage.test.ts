import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, it, vi } from 'vitest';
import { memoryDigest } from '../../src/platform/digest/memory';
import { createDeviceFiles } from '../../src/platform/files/create-device-files';
import type { FileEntries } from '../../src/platform/files/file-tree';
import { createBrowserFiles } from '../../src/platform/files/indexed-db.web';
import { createMemoryFiles } from '../../src/platform/files/memory';
import { createBlobFiles } from '../../src/platform/large-files/blob-files.web';
import { createMemoryLargeFiles } from '../../src/platform/large-files/memory';
import type { LargeFiles } from '../../src/platform/large-files/port';
import { createBrowserTextStore } from '../../src/platform/text-store/indexed-db.web';
import { createSqliteTextStore } from '../../src/platform/text-store/sqlite';
import { createNodeFileSystem } from './node-file-system';
import { openNodeSqlite } from './node-sqlite';
import { filesContract, largeFilesContract, textStoreContract, type Reopen } from './platform-storage';
import { textStores } from './text-stores';

const folder = mkdtempSync(join(tmpdir(), 'orvo-storage-'));
let count = 0;
const newPlace = () => join(folder, `${++count}`);
afterAll(() => {
  rmSync(folder, { recursive: true });
});

const fileTrees: Readonly<Record<string, () => Reopen<ReturnType<typeof createMemoryFiles>>>> = {
  memory() {
    const entries: FileEntries = new Map();
    return () => createMemoryFiles(entries);
  },
  browser() {
    vi.stubGlobal('IDBKeyRange', IDBKeyRange);
    const factory = new IDBFactory();
    let id = 0;
    return async () => {
      const files = createBrowserFiles({
        databases: () => factory,
        now: () => 1,
        newId: () => `${++id}`,
        estimateFreeBytes: () => Promise.resolve(1),
      });
      await files.ready();
      return files;
    };
  },
  device() {
    const fileSystem = createNodeFileSystem(newPlace());
    return () => createDeviceFiles(fileSystem);
  },
};

const largeFiles: Readonly<Record<string, () => Reopen<LargeFiles>>> = {
  device() {
    const files = createDeviceFiles(createNodeFileSystem(newPlace()));
    return () => createMemoryLargeFiles(files, memoryDigest);
  },
  browser() {
    vi.stubGlobal('IDBKeyRange', IDBKeyRange);
    const factory = new IDBFactory();
    let id = 0;
    const estimateFreeBytes = () => Promise.resolve(1);
    return () => createBlobFiles({ databases: () => factory, digest: memoryDigest, newId: () => `${++id}`, estimateFreeBytes });
  },
};

describe.each(Object.entries(textStores(newPlace)))('texts by key: %s', (_name, create) => {
  it.each(Object.entries(textStoreContract))('%s', async (_promise, keep) => {
    await expect(keep(create())).resolves.toBeUndefined();
  });
});

it('what finds no room on the disk fails alone, and what makes room is done', async () => {
  const database = await openNodeSqlite(newPlace());
  const texts = createSqliteTextStore(() => Promise.resolve(database));
  await texts.set('old', 'x'.repeat(100_000));
  await database.execAsync('PRAGMA max_page_count = 40');
  const changes = await Promise.allSettled([
    texts.set('prompt', 'saved'),
    texts.set('session', 'x'.repeat(1_000_000)),
    texts.setAll(new Map(Object.entries({ draft: 'saved', file: 'x'.repeat(1_000_000) }))),
    texts.delete('old'),
    texts.set('next', 'x'.repeat(100_000)),
  ]);
  expect(changes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'rejected', 'fulfilled', 'fulfilled']);
  expect([...(await texts.keys())].toSorted()).toEqual(['next', 'prompt']);
});

it('goes on after a full disk has closed the database under a write and a read without a word', async () => {
  const silent = new EventTarget();
  const request = { transaction: { db: silent } };
  const store = { put: () => request, get: () => request };
  const dying = Object.assign(silent, { transaction: () => ({ db: silent, objectStore: () => store }) });
  const sound = new IDBFactory();
  const opening: { result: unknown; onsuccess?: () => void } = { result: dying };
  const open = vi.fn<IDBFactory['open']>((...name) => sound.open(...name));
  open.mockImplementationOnce(() => {
    setTimeout(() => opening.onsuccess?.());
    return opening as unknown as ReturnType<IDBFactory['open']>;
  });
  const texts = createBrowserTextStore(() => Object.assign(new IDBFactory(), { open }), 'texts');
  const lost = Promise.allSettled([texts.set('a', '1'), texts.get('a')]);
  await new Promise((resolve) => setTimeout(resolve, 10));
  dying.dispatchEvent(new Event('close'));
  expect(await lost).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }]);
  await texts.set('a', '2');
  expect(await texts.get('a')).toBe('2');
});

describe.each(Object.entries(fileTrees))('files: %s', (_name, create) => {
  it.each(Object.entries(filesContract))('%s', async (_promise, keep) => {
    await expect(keep(create())).resolves.toBeUndefined();
  });
});

describe.each(Object.entries(largeFiles))('large files: %s', (_name, create) => {
  it.each(Object.entries(largeFilesContract))('%s', async (_promise, keep) => {
    await expect(keep(create())).resolves.toBeUndefined();
  });
});
