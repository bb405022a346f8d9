import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { describe, expect, it, vi } from 'vitest';
import { parseJson } from '../../../../lib/json';
import { createKeyedQueue } from '../../../../lib/serial-queue';
import { createBrowserFiles } from '../../../platform/files/indexed-db.web';
import { createMemoryFiles } from '../../../platform/files/memory';
import type { Files } from '../../../platform/files/port';
import { createAppData as createShared } from './create-app-data-kv';

const createAppData = (files: Files) => createShared(files, createKeyedQueue<string>().run);
const root = (files: ReturnType<typeof createMemoryFiles>) => `${files.documentDirectory}app-storage/`;

describe('what an app keeps on the phone', () => {
  it('outlasts the process, under any key, and a whole burst is one write', async () => {
    const files = createMemoryFiles();
    let writes = 0;
    const counted = { ...files, writeText: (uri: string, text: string) => (writes++, files.writeText(uri, text)) };
    const keys = ['constructor', '__proto__', 'toString', 'a'];
    const { createAppDataKv } = createAppData(counted);
    const [one, other] = [createAppDataKv('tea', 'mine'), createAppDataKv('tea', 'mine')];
    await Promise.all(keys.map((key, at) => (at % 2 === 0 ? one : other).set(key, key.toUpperCase())));
    expect(writes).toBe(1);
    await other.delete('a');
    await one.delete('never-there');
    expect(writes).toBe(2);

    const later = createAppData(files).createAppDataKv('tea', 'mine');
    expect(await Promise.all(keys.map((key) => later.get(key)))).toEqual(['CONSTRUCTOR', '__PROTO__', 'TOSTRING', null]);
    expect(await later.keys()).toEqual(['__proto__', 'constructor', 'toString']);
  });

  it('keeps what came from a computer apart from other accounts and computers', async () => {
    const files = createMemoryFiles();
    const { createAppDataKv, forgetAppCaches } = createAppData(files);
    const key = '__orvo_cache_v1.list';
    await createAppDataKv('tea', 'mine').set(key, 'secret');
    const [name = ''] = files.list(`${root(files)}sdk-cache-v1/`);
    const record = { version: 1, owner: 'mine', pluginId: 'tea', key: 'list', value: 'secret' };
    expect(parseJson(files.readText(`${root(files)}sdk-cache-v1/${name}`))).toEqual({ list: JSON.stringify(record) });
    await createAppDataKv('tea', 'mine').set('list', 'plain');
    const other = createAppDataKv('tea', 'hers');
    expect([await other.get(key), await other.get('list'), await createAppDataKv('tea', 'mine').keys()]).toEqual([
      null,
      'plain',
      [key, 'list'],
    ]);
    const mine = createAppDataKv('tea', 'mine');
    await Promise.all([expect(mine.set(key, 'late')).rejects.toThrow('app_scope_changed'), forgetAppCaches()]);
    expect([await mine.get(key), await other.get('list')]).toEqual([null, 'plain']);
  });

  it('takes 256 KiB a value and 4 MiB in all, counted in bytes; who asks for more loses nothing', async () => {
    const data = createAppData(createMemoryFiles()).createAppDataKv('tea', 'mine');
    const full = 'x'.repeat(262_144);
    await expect(data.set('a', '字'.repeat(87_382))).rejects.toMatchObject({ code: 'storage_quota' });
    await Promise.all(Array.from({ length: 15 }, (_, at) => data.set(`k${at}`, full)));
    const rest = 4_194_304 - 15 * 262_144 - 10 * 2 - 5 * 3 - 1;
    const last = [data.set('l', 'x'.repeat(rest + 1)), data.set('l', 'x'.repeat(rest)), data.set('m', '')];
    expect((await Promise.allSettled(last)).map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'rejected']);
    await data.set('l', 'y'.repeat(rest));
    for (const key of ['', 'a b', 'a/b', 'x'.repeat(129)]) await expect(data.get(key)).rejects.toMatchObject({ code: 'storage_bad_key' });
  });

  it('says that a value is kept only once it is on disk, also to whoever tries again', async () => {
    let isFull = true;
    const files = { ...createMemoryFiles(), flushed: () => (isFull ? Promise.reject(new Error('full')) : Promise.resolve()) };
    const data = createAppData(files).createAppDataKv('tea', 'mine');
    for (const attempt of [1, 2]) await expect(data.set('best', '9'), `attempt ${attempt}`).rejects.toThrow('full');
    isFull = false;
    await data.set('best', '9');
  });

  it('is the same in all pages of a browser, also where several write at once', async () => {
    vi.stubGlobal('IDBKeyRange', IDBKeyRange);
    const disk = new IDBFactory();
    const { run } = createKeyedQueue<string>();
    let id = 0;
    const open = () => {
      const more = { now: () => ++id, newId: () => `${++id}`, estimateFreeBytes: () => Promise.resolve(1) };
      return createShared(createBrowserFiles({ databases: () => disk, ...more }), run).createAppDataKv('tea', 'mine');
    };
    const [one, other] = [open(), open()];
    for (const at of [1, 2, 3]) await Promise.all([one.set(`one${at}`, ''), other.set(`other${at}`, '')]);
    expect(await open().keys()).toEqual(['one1', 'one2', 'one3', 'other1', 'other2', 'other3']);
  });

  it('never writes over a file that it cannot read', async () => {
    const files = createMemoryFiles();
    files.makeDirectory(root(files));
    files.writeText(`${root(files)}tea.json`, '{"n":7}');
    const data = createAppData(files).createAppDataKv('tea', 'mine');
    for (const work of [data.get('n'), data.set('n', '8'), data.keys()])
      await expect(work).rejects.toMatchObject({ code: 'storage_corrupt' });
    expect(files.readText(`${root(files)}tea.json`)).toBe('{"n":7}');
  });
});
