// What the app saves, on any store that can lie behind the content cache.
import { createManualClock } from '../../lib/manual-clock';
import type { OutboxEntry } from '../../src/features/control-plane/prompts/model/outbox-entry';
import type { SnapshotChange } from '../../src/features/control-plane/storage/model/snapshot-change';
import { createOutboxStore } from '../../src/features/control-plane/storage/outbox-store';
import { createSnapshotCheckpointStore } from '../../src/features/control-plane/storage/snapshots/snapshot-checkpoint-store';
import { createSnapshotIO } from '../../src/features/control-plane/storage/snapshots/snapshot-io';
import type { ContentCache } from '../../src/platform/content-cache/port';
import { fails, same, type Contract } from './contract';
import type { Reopen } from './platform-storage';

/** The app over the store, as it is after a start. */
const start = (cache: ContentCache) => ({
  snapshots: createSnapshotCheckpointStore({ io: createSnapshotIO(cache), clock: createManualClock(), random: Math.random }),
  outbox: createOutboxStore({ read: cache.readContentCache, write: cache.writeContentCache }, cache.takeTurn),
});

const write = (key: string, data: unknown): SnapshotChange => ({ domain: 'd', key, data });
const prompt = (id: string): OutboxEntry => ({ sessionId: 's', clientRequestId: id, text: `你好 😀 ${id}`, ts: 1 });

export const savedStateContract: Contract<Reopen<ContentCache>> = {
  async 'finds after a restart what was committed last, and nothing of anybody else'(open) {
    const { snapshots } = start(await open());
    const large = '会话 😀'.repeat(30_000);
    await snapshots.commit('ann', [write('a', 1), write('b', large), write('c', 3)]);
    await Promise.all([
      snapshots.commit('ann', [write('a', 2), { domain: 'd', key: 'c', remove: true }]),
      snapshots.commit('bob', [write('a', 'his')]),
    ]);
    await snapshots.settledCleanup();
    const next = start(await open()).snapshots;
    const manifest = await next.loadCheckpoint('ann');
    const found = await next.loadCheckpointContents('ann', Object.values(manifest?.entries ?? {}));
    same(
      found?.snapshots.map(({ key, data }) => [key, data === large ? 'large' : data]),
      [
        ['a', 2],
        ['b', 'large'],
      ],
    );
    same((await next.load('bob', 'd', 'a'))?.data, 'his');
  },

  async 'keeps what two pages of the app save at the same time'(open) {
    const cache = await open();
    const pages = [start(cache), start(cache)];
    const turns = Array.from({ length: 12 }, (_, turn) => turn);
    await Promise.all(
      pages.flatMap(({ snapshots, outbox }, page) =>
        turns.flatMap((turn) => [
          snapshots.commit('two', [write(`${page}${turn % 4}`, turn), write('shared', 'x'.repeat(turn))]),
          outbox.saveOutboxEntry(prompt(`${page}.${turn}`)),
        ]),
      ),
    );
    for (const { snapshots } of pages) await snapshots.settledCleanup();
    const next = start(await open());
    const { entries = {} } = (await next.snapshots.loadCheckpoint('two')) ?? {};
    const found = await next.snapshots.loadCheckpointContents('two', Object.values(entries));
    const latest = found?.snapshots.filter(({ key }) => key !== 'shared').map(({ key, data }) => `${key}:${String(data)}`);
    same(latest?.sort(), ['00:8', '01:9', '02:10', '03:11', '10:8', '11:9', '12:10', '13:11']);
    same((await next.outbox.loadOutbox()).length, 24);
    for (const id of turns.flatMap((turn) => [`0.${turn}`, `1.${turn}`])) await next.outbox.removeOutboxEntry(id);
  },

  async 'refuses a damaged fact to whoever asks for it, and nothing else'(open) {
    const cache = await open();
    const { entries } = await start(cache).snapshots.commit('eve', [write('a', 'one'), write('b', 'two')]);
    const [{ storageKey } = { storageKey: '' }] = Object.values(entries);
    const text = (await cache.readContentCache(storageKey)) ?? '';
    const { snapshots } = start(await open());
    for (const damaged of [text.replace('one', 'onE'), text.slice(0, -1), undefined]) {
      if (damaged === undefined) await cache.deleteContentCache(storageKey);
      else await cache.writeContentCache(storageKey, damaged);
      const wanted = [{ domain: 'd', key: 'a' }];
      for (const load of [() => snapshots.loadCheckpointContents('eve', wanted), () => snapshots.load('eve', 'd', 'a')])
        same(String(await fails(load)), 'SnapshotIntegrityError: snapshot_reference_integrity');
    }
    same((await snapshots.load('eve', 'd', 'b'))?.data, 'two');
  },

  async 'keeps every prompt that is saved at the same time'(open) {
    const { outbox } = start(await open());
    const ids = Array.from({ length: 20 }, (_, at) => `p${at}`);
    await Promise.all([...ids.map((id) => outbox.saveOutboxEntry(prompt(id))), outbox.removeOutboxEntry('p3')]);
    const left = await start(await open()).outbox.loadOutbox();
    same(left, ids.filter((id) => id !== 'p3').map(prompt));
  },
};
