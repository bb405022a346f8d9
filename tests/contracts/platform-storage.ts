import type { Files } from '../../src/platform/files/port';
import type { LargeFiles } from '../../src/platform/large-files/port';
import type { TextStore } from '../../src/platform/text-store/port';
import { fails, same, type Contract } from './contract';

/** Opens what earlier calls have saved, as the next start of the app does. */
export type Reopen<Store> = () => Store | Promise<Store>;

export const textStoreContract: Contract<Reopen<TextStore>> = {
  async 'answers unit for unit what was written, also after a restart'(open) {
    const texts = [
      ['orvo.mobile.outbox.v1', '[]'],
      ['empty', ''],
      ['__proto__', '"\uFEFF 你好 😀\n'],
      ['large', 'x'.repeat(16_777_216)],
    ] as const;
    const store = await open();
    same(await store.get('empty'), null);
    await Promise.all(texts.map(([key, text]) => store.set(key, text)));
    for (const now of [store, await open()]) {
      const read = await Promise.all(texts.map(([key]) => now.get(key)));
      same(
        read.map((text) => text?.length),
        [2, 0, 9, 16_777_216],
      );
      same(
        read.slice(0, 3),
        texts.slice(0, 3).map(([, text]) => text),
      );
    }
    same([...(await store.keys())].toSorted(), texts.map(([key]) => key).toSorted());
    await store.delete('large');
    same(await (await open()).get('large'), null);
  },
  async 'takes changes in the order of the calls, whoever waits for them'(open) {
    const store = await open();
    const changes: Promise<void>[] = [];
    for (let turn = 0; turn < 20; turn++) {
      changes.push(
        store.set('a', 'x'),
        store.delete('b'),
        store.setAll(new Map(['a', 'b', 'c'].map((key) => [key, `${turn}`]))),
        store.delete('c'),
      );
      if (turn % 3 === 0) await Promise.resolve();
      if (turn % 7 === 0) await changes.at(-1);
    }
    await Promise.all(changes);
    same(await Promise.all(['a', 'b', 'c'].map((key) => store.get(key))), ['19', '19', null]);
  },
};

export const filesContract: Contract<Reopen<Files>> = {
  async 'keeps texts, bytes and directories'(open) {
    const files = await open();
    const home = `${files.documentDirectory}state/`;
    const place = `${home}deep/%E4%BD%A0%20x.json`;
    await fails(() => {
      files.writeText(place, 'too early');
    });
    files.makeDirectory(`${home}deep`);
    files.makeDirectory(home);
    files.writeText(place, 'a longer text that is replaced');
    files.writeText(place, '\uFEFF你好 😀');
    files.writeText(`${home}a`, '');
    await files.flushed();
    for (const now of [files, await open()]) {
      same(now.readText(place), '\uFEFF你好 😀');
      same([now.list(home), now.list(`${home}deep/`)], [['a', 'deep'], ['%E4%BD%A0%20x.json']]);
      same([now.info(place)?.size, now.info(home), now.info(`${home}b`)], [14, { size: 0, modifiedAt: 0, directory: true }, null]);
    }
  },
  async 'reads and writes at positions, over the edges of its pieces'(open) {
    const files = await open();
    const place = `${files.cacheDirectory}package`;
    const piece = Uint8Array.from({ length: 700_001 }, (_, at) => at % 251);
    for (let at = 0; at < 4; at++) files.writeBytes(place, at * piece.length, piece);
    files.writeBytes(place, 1_048_570, new Uint8Array(10).fill(255));
    await fails(() => {
      files.writeBytes(place, 3_000_000, piece);
    });
    await files.flushed();
    for (const now of [files, await open()]) {
      same(now.info(place)?.size, 2_800_004);
      same(Array.from(now.readBytes(place, 1_048_568, 13)), [179, 180, ...Array.from({ length: 10 }, () => 255), 191]);
      same(Array.from(now.readBytes(place, 2_800_002, 100)), [piece[699_999], piece[700_000]]);
      same(now.md5(place), 'a04dc05d6d691e3bfa73662dd3393d4b');
    }
  },
  async 'renames and deletes, and takes nothing with it that was not meant'(open) {
    const files = await open();
    const { documentDirectory: home } = files;
    files.makeDirectory(`${home}one/inner`);
    files.writeText(`${home}one/inner/x`, 'x');
    files.writeText(`${home}new.tmp`, 'new');
    files.writeText(`${home}old`, 'old');
    files.move(`${home}new.tmp`, `${home}old`);
    files.move(`${home}old`, `${home}old`);
    files.move(`${home}one`, `${home}two`);
    await fails(() => {
      files.move(`${home}old`, `${home}two`);
    });
    await fails(() => {
      files.delete(`${home}one`);
    });
    await files.flushed();
    for (const now of [files, await open()]) {
      same([now.readText(`${home}old`), now.readText(`${home}two/inner/x`)], ['new', 'x']);
      same([now.info(`${home}one`), now.info(`${home}new.tmp`)], [null, null]);
    }
    files.delete(`${home}two`);
    files.delete(`${home}old`);
    await files.flushed();
    const next = await open();
    same([next.info(`${home}two/inner/x`), next.info(`${home}old`)], [null, null]);
    await fails(() => next.readText(`${home}old`));
  },
};

export const largeFilesContract: Contract<Reopen<LargeFiles>> = {
  async 'grows a file piece by piece, goes on from a place before its end, and proves and renames it'(open) {
    const files = await open();
    const place = `${files.directory}shelf/part`;
    const piece = Uint8Array.from({ length: 1000 }, (_, at) => at % 251);
    for (const offset of [0, 1000, 2000, 1500]) await files.write(place, offset, piece);
    await fails(() => files.write(place, 9000, piece));
    const { size, sha256 } = await files.copy(place, `${files.directory}drafts/copy`);
    await files.write(`${files.directory}shelf/whole`, 0, piece);
    await files.move(place, `${files.directory}shelf/whole`);
    for (const now of [files, await open()]) {
      same([await now.size(place), (await now.size(`${files.directory}shelf/whole`)) === size], [null, true]);
      same(Array.from(await now.read(`${files.directory}drafts/copy`, 1498, 4)), [piece[498], piece[499], 0, 1]);
      same(await now.hashFile(`${files.directory}shelf/whole`), sha256);
    }
    await files.delete(`${files.directory}drafts/copy`);
    await files.delete(`${files.directory}drafts/copy`);
    same(await (await open()).size(`${files.directory}drafts/copy`), null);
    await fails(() => files.hashFile(`${files.directory}drafts/copy`));
  },
};
