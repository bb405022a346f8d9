import { IDBFactory, IDBKeyRange, IDBObjectStore } from 'fake-indexeddb';
import { expect, it, vi } from 'vitest';
import { createListeners } from '../../../lib/listeners';
import { answered } from '../text-store/indexed-db.web';
import { PIECE_BYTES } from './file-tree';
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

it('follows what the app’s other pages save, and keeps what it has changed itself since', async () => {
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
  const disk = new IDBFactory();
  const listeners = [createListeners<string>(), createListeners<string>()] as const;
  let time = 0;
  const [one, other] = await Promise.all(
    listeners.map(async (own, at) => {
      const files = createBrowserFiles({
        databases: () => disk,
        pages: { tell: (word) => listeners[1 - at]?.tell(word), subscribe: own.add },
        now: () => ++time,
        newId: () => `${at} ${++time}`,
        estimateFreeBytes: () => Promise.resolve(1),
      });
      await files.ready();
      return files;
    }),
  );
  if (one === undefined || other === undefined) throw new Error('no pages');
  const uri = `${one.documentDirectory}list`;
  one.writeText(uri, 'first');
  await one.flushed();
  await expect.poll(() => other.info(uri)?.size).toBe(5);
  expect(other.readText(uri)).toBe('first');

  one.writeText(uri, 'second');
  const saved = one.flushed();
  other.writeText(uri, 'the newest');
  await Promise.all([saved, other.flushed()]);
  await expect.poll(() => one.readText(uri)).toBe('the newest');
  expect(other.readText(uri)).toBe('the newest');
  const pieces = await answered((await answered(disk.open('files'))).transaction('pieces').objectStore('pieces').getAll());
  expect(pieces).toHaveLength(1);
  other.delete(uri);
  await expect.poll(() => one.info(uri)).toBe(null);

  // One goes on with a file that the other replaces meanwhile.
  one.writeBytes(uri, 0, new Uint8Array(PIECE_BYTES));
  await one.flushed();
  await expect.poll(() => other.info(uri)?.size).toBe(PIECE_BYTES);
  one.writeText(uri, 'short');
  const replaced = one.flushed();
  other.writeBytes(uri, PIECE_BYTES, Uint8Array.of(7));
  await Promise.all([replaced, other.flushed()]);
  await expect.poll(() => one.info(uri)?.size).toBe(PIECE_BYTES + 1);
  expect([...one.readBytes(uri, PIECE_BYTES - 1, 2)]).toEqual([0, 7]);
});
