import { IDBFactory, IDBKeyRange, IDBObjectStore } from 'fake-indexeddb';
import { expect, it, vi } from 'vitest';
import { createBrowserFiles } from './indexed-db.web';

it('saves nothing by halves when the disk refuses, says so, and tries again', async () => {
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
  const disk = new IDBFactory();
  let id = 0;
  const start = async () => {
    const files = createBrowserFiles({
      databases: () => disk,
      now: () => 1,
      newId: () => `${++id}`,
      estimateFreeBytes: () => Promise.resolve(1),
    });
    await files.ready();
    return files;
  };
  const files = await start();
  const [one, two] = [`${files.documentDirectory}one`, `${files.documentDirectory}two`];
  await files.flushed();

  const { put } = IDBObjectStore.prototype;
  const refusing = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, value: unknown, key) {
    if (key === '/documents/two') throw new Error('full');
    return put.call(this, value, key);
  });
  files.writeText(one, '1');
  files.writeText(two, '2');
  await expect(files.flushed()).rejects.toThrow('full');
  expect((await start()).info(one)).toBe(null);

  refusing.mockRestore();
  await files.flushed();
  const next = await start();
  expect([next.readText(one), next.readText(two)]).toEqual(['1', '2']);
});
