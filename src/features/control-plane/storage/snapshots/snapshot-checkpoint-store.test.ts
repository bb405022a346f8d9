import { describe, expect, it } from 'vitest';
import { DAY } from '../../../../../lib/clock';
import { createManualClock } from '../../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../../lib/random';
import { createMemoryContentCache } from '../../../../platform/content-cache/memory';
import { createStorageProcess } from '../../../../platform/storage-faults';
import type { SnapshotChange, SnapshotCommitOptions } from '../model/snapshot-change';
import { manifestKeyOf, SNAPSHOT_LIMITS } from '../model/snapshot-format';
import { createSnapshotCheckpointStore } from './snapshot-checkpoint-store';
import type { SnapshotCheckpointStore } from './snapshot-checkpoint-store';
import { createSnapshotIO } from './snapshot-io';

const clock = createManualClock(1000);
const YEAR = 365 * DAY;

/** A store as it is after a start of the app: it knows only what lies in `texts`. */
const start = (texts: Map<string, string>, limits = {}, process = createStorageProcess()) =>
  createSnapshotCheckpointStore({
    io: createSnapshotIO(createMemoryContentCache(texts, process)),
    clock,
    random: createSeededRandom(1),
    limits: { ...SNAPSHOT_LIMITS, ...limits },
  });

const write = (key: string, data: unknown, durable = false): SnapshotChange => ({ domain: 'd', key, data, durable });
const remove = (key: string): SnapshotChange => ({ domain: 'd', key, remove: true });
const selections = (keys: string) => Array.from(keys, (key) => ({ domain: 'd', key }));

async function contents(store: SnapshotCheckpointStore, owner = 'me') {
  const manifest = await store.loadCheckpoint(owner);
  const wanted = Object.values(manifest?.entries ?? {});
  const loaded = await store.loadCheckpointContents(owner, wanted);
  return loaded === null ? null : Object.fromEntries(loaded.snapshots.map(({ key, data }) => [key, data]));
}

describe('commits', () => {
  const cursor = { boot: 'b', scope: '', seq: 7 };

  it.each<[string, readonly (readonly [readonly SnapshotChange[], SnapshotCommitOptions?])[], unknown, number | undefined]>([
    ['an empty checkpoint with a cursor', [[[], { cursor }]], {}, 7],
    [
      'the later of two writes, even when it restores what was stored',
      [[[write('a', 1)]], [[write('a', 2), write('a', 1)]]],
      { a: 1 },
      undefined,
    ],
    ['a write that was taken back', [[[write('a', 1), remove('a')]]], {}, undefined],
    ['the cursor through later writes', [[[write('a', 1)], { cursor }], [[write('b', null)]]], { a: 1, b: null }, 7],
    ['no cursor after a removal, even of nothing', [[[write('a', 1)], { cursor }], [[remove('x')]]], { a: 1 }, undefined],
    ['the given cursor despite a removal', [[[write('a', 1)]], [[remove('a')], { cursor }]], {}, 7],
    [
      'no cursor when told so',
      [
        [[write('a', 1)], { cursor }],
        [[], { cursor: null }],
      ],
      { a: 1 },
      undefined,
    ],
  ])('keep %s', async (_, commits, expected, seq) => {
    const texts = new Map<string, string>();
    const store = start(texts);
    for (const [changes, options] of commits) await store.commit('me', changes, options);
    for (const reader of [store, start(texts)]) {
      expect(await contents(reader)).toEqual(expected);
      expect((await reader.loadCheckpoint('me'))?.cursor?.seq).toBe(seq);
    }
  });
});

it('writes nothing for data that is stored already, and keeps what is durable so', async () => {
  const texts = new Map<string, string>();
  const store = start(texts);
  const saved = await store.save('me', 'd', 'a', { x: 1 });
  const before = new Map(texts);
  await clock.advance(10);
  expect(await store.save('me', 'd', 'a', { x: 1 })).toEqual(saved);
  expect(texts).toEqual(before);

  await store.commit('me', [write('a', { x: 1 }, true)]);
  const { entries } = await store.commit('me', [write('a', { x: 2 })]);
  expect(Object.values(entries)).toMatchObject([{ durable: true, savedAt: clock.wall() }]);
  await expect(store.save('me', 'd', 'a', undefined)).rejects.toThrow('snapshot_data_missing');
});

describe('a damaged text', () => {
  const edit = (part: string, change: (text: string) => string) => (texts: Map<string, string>) => {
    for (const [key, text] of texts) if (key.includes(part)) texts.set(key, change(text));
  };
  const manifest = 'snapshot-manifest.v1.';
  const fact = 'orvo.mobile.snapshot.v1.';

  it.each<[string, (texts: Map<string, string>) => void, string]>([
    ['a manifest of tomorrow', (texts) => void texts.set(manifestKeyOf('me'), '{"schema":2}'), 'snapshot_manifest_integrity'],
    ['a torn manifest', edit(manifest, (text) => text.slice(0, -1)), 'snapshot_integrity'],
    ["another owner's manifest", edit(manifest, (text) => text.replaceAll('"me"', '"you"')), 'snapshot_manifest_integrity'],
    [
      'a manifest with an entry under a wrong name',
      edit(manifest, (text) => text.replace('\\"a\\"', '\\"x\\"')),
      'snapshot_manifest_integrity',
    ],
    ['a manifest with half an event', edit(manifest, (text) => text.replace('"seq":7', '"seq":7.5')), 'snapshot_manifest_integrity'],
  ])('%s is refused, told by its code and left as it is', async (_, damage, code) => {
    const texts = new Map<string, string>();
    const cursor = { boot: 'b', scope: '', seq: 7 };
    await start(texts).commit('me', [write('a', 'one'), write('b', 'two')], { cursor });
    await start(texts).commit('you', [write('a', 'yours')]);
    damage(texts);
    const damaged = new Map(texts);
    const store = start(texts);
    await expect(store.loadCheckpoint('me')).rejects.toMatchObject({ name: 'SnapshotIntegrityError', code });
    await expect(store.commit('me', [write('b', 'three')])).rejects.toMatchObject({ code });
    await store.settledCleanup();
    expect(texts).toEqual(damaged);

    // Nobody else has to wait for that, and of what can be had again nothing is waited for.
    await store.commit('him', [write('a', 'his')]);
    expect((await store.commit('me', [write('b', 'new')], { isCopy: true })).cursor).toBeUndefined();
    await store.settledCleanup();
    for (const reader of [store, start(texts)]) {
      expect(await contents(reader)).toEqual({ b: 'new' });
      expect(await contents(reader, 'him')).toEqual({ a: 'his' });
    }
  });

  it.each<[string, (texts: Map<string, string>) => void, string]>([
    ['with one character changed', edit(fact, (text) => text.replace('one', 'onE')), 'snapshot_reference_integrity'],
    [
      'that is missing',
      (texts) => void texts.delete([...texts.keys()].find((key) => key.startsWith(fact)) ?? ''),
      'snapshot_reference_integrity',
    ],
    [
      'that is whole, but not the one that the manifest means',
      edit(manifest, (text) => text.replaceAll('"savedAt":1010', '"savedAt":1011')),
      'snapshot_integrity',
    ],
  ])('a fact %s is refused until it is written again, and nothing else', async (_, damage, code) => {
    const texts = new Map<string, string>();
    await start(texts).commit('me', [write('a', 'one')]);
    await start(texts).commit('me', [write('b', 'two')]);
    damage(texts);
    const store = start(texts);
    await expect(store.load('me', 'd', 'a')).rejects.toMatchObject({ code });
    await expect(contents(store)).rejects.toMatchObject({ code });
    await store.commit('me', [write('c', 'three')]);
    await store.commit('me', [write('a', 'one'), write('b', 'two')]);
    await store.settledCleanup();
    expect(await contents(start(texts))).toEqual({ a: 'one', b: 'two', c: 'three' });
  });
});

describe('room', () => {
  it('takes a fact of the largest size and not a byte more', async () => {
    const store = start(new Map(), { text: 10_000 });
    const { bytes = 0 } = Object.values((await store.commit('me', [write('a', '')])).entries)[0] ?? {};
    const fits = `中${'x'.repeat(9997 - bytes)}`;
    await store.commit('me', [write('a', fits)]);
    await expect(store.commit('me', [write('a', `${fits}x`)])).rejects.toThrow('snapshot_quota');
    await store.commit('me', [write('a', `${fits}x`), write('b', 1)], { isCopy: true });
    expect(await contents(store)).toEqual({ b: 1 });
  });

  it('gives up the oldest facts that nobody protects, whoever they belong to', async () => {
    const store = start(new Map(), { entries: 4 });
    const cursor = { boot: 'b', scope: '', seq: 7 };
    await store.commit('you', [write('a', 1), write('b', 2)], { cursor });
    await clock.advance(1);
    await store.commit('me', [write('c', 3), write('d', 4, true)], { cursor });
    store.protect().replace([{ owner: 'you', domain: 'd', key: 'a' }]);
    await clock.advance(1);
    await store.commit('me', [write('e', 5)]);
    expect([await contents(store, 'you'), await contents(store)]).toEqual([{ a: 1 }, { c: 3, d: 4, e: 5 }]);
    expect((await store.loadCheckpoint('you'))?.cursor).toBeUndefined();

    const own = await store.commit('me', [write('f', 6)], { cursor });
    expect([await contents(store), own.cursor]).toEqual([{ d: 4, e: 5, f: 6 }, undefined]);
  });

  it("keeps the newest facts also after the phone's clock was ahead", async () => {
    const store = start(new Map(), { entries: 3 });
    await store.commit('me', [write('a', 1)]);
    clock.jumpWall(YEAR);
    await store.commit('you', [write('b', 2), write('c', 3)]);
    clock.jumpWall(-YEAR);
    for (const key of 'def') {
      await clock.advance(1);
      await store.commit('me', [write(key, key)]);
    }
    expect([await contents(store, 'you'), await contents(store)]).toEqual([{}, { d: 'd', e: 'e', f: 'f' }]);
  });

  it('gives up what is durable last, and refuses a new fact only when somebody needs all others', async () => {
    const texts = new Map<string, string>();
    const store = start(texts, { entries: 4 });
    await store.commit('me', [write('a', 1, true), write('b', 2, true), write('c', 3, true)]);
    await clock.advance(1);
    await store.commit('you', [write('d', 4)]);
    await clock.advance(1);
    await store.commit('you', [write('e', 5), write('f', 6)]);
    expect([await contents(store), await contents(store, 'you')]).toEqual([
      { b: 2, c: 3 },
      { e: 5, f: 6 },
    ]);

    store
      .protect()
      .replace([...selections('bc').map((one) => ({ owner: 'me', ...one })), ...selections('ef').map((one) => ({ owner: 'you', ...one }))]);
    const before = new Map(texts);
    await expect(store.commit('you', [write('g', 7)])).rejects.toThrow('snapshot_quota_protected');
    expect(texts).toEqual(before);
    await store.commit('me', [], { cursor: { boot: 'b', scope: '', seq: 1 } });
    await store.commit('you', [write('g', 7), remove('e')]);
    expect(await contents(store, 'you')).toEqual({ f: 6, g: 7 });
  });

  it('is not taken by the marks of deleted sessions that an older version has left', async () => {
    const texts = new Map<string, string>();
    const marks = Array.from({ length: 300 }, (_, at): SnapshotChange => ({
      domain: 'sync',
      key: `deleted:s${at}`,
      data: at,
      durable: true,
    }));
    const cursor = { boot: 'b', scope: '', seq: 7 };
    for (const owner of ['me', 'you']) await start(texts).commit(owner, [write('a', owner), ...marks], { cursor });
    const store = start(texts, { entries: 4 });
    for (let turn = 0; turn < 4; turn++) {
      await store.commit('me', [write('b', turn)]);
      await store.settledCleanup();
    }
    expect([await contents(store), await contents(store, 'you')]).toEqual([{ a: 'me', b: 3 }, { a: 'you' }]);
    expect((await store.loadCheckpoint('you'))?.cursor).toEqual(cursor);
    expect(texts.size).toBe(6);
  });

  it('leaves nothing behind: what is superseded goes', async () => {
    const texts = new Map<string, string>();
    const store = start(texts);
    for (let turn = 0; turn < 5; turn++) {
      await store.commit('me', [write('a', turn)]);
      await store.settledCleanup();
    }
    expect(texts.size).toBe(3);
  });
});

it('proves with a receipt that a commit still stands, and keeps its facts until the last hold is gone', async () => {
  const texts = new Map<string, string>();
  const store = start(texts);
  const cursor = { boot: 'b', scope: '', seq: 7 };
  const { receipt } = await store.commitWithReceipt('me', [write('a', 1), write('b', 1)], { cursor, retain: selections('a') });
  const isCurrent = (keys?: string) => store.isReceiptCurrent(receipt, 'me', keys === undefined ? undefined : selections(keys), cursor);
  expect([isCurrent(), store.isReceiptCurrent(receipt, 'you')]).toEqual([true, false]);

  const held = Object.values(receipt.manifest.entries)[0]?.storageKey ?? '';
  const next = store.commit('me', [write('a', 2)]);
  await next;
  await store.settledCleanup();
  expect([isCurrent('b'), isCurrent('a'), isCurrent()]).toEqual([true, false, false]);
  expect([store.retainReceipt(receipt), texts.has(held)]).toEqual([true, true]);
  store.releaseReceipt(receipt);
  store.releaseReceipt(receipt);
  store.releaseReceipt(receipt);
  await store.settledCleanup();
  expect([store.retainReceipt(receipt), isCurrent('b'), texts.has(held)]).toEqual([false, false, false]);
  expect(store.receiptDiagnostics()).toEqual({ owners: 0, receipts: 0, referenceLeases: 0, entryLeases: 0 });
});

it('trusts no earlier receipt after a publish that failed, or a read that found damage', async () => {
  let failing = false;
  const texts = new Map<string, string>();
  const faults = createStorageProcess(({ kind, key }) =>
    failing && kind === 'change' && key.startsWith(manifestKeyOf('me')) ? 'fail' : undefined,
  );
  const store = start(texts, {}, faults);
  const commit = async () => (await store.commitWithReceipt('me', [write('a', 1)])).receipt;
  const first = await commit();
  failing = true;
  await expect(store.commit('me', [write('b', 1)])).rejects.toThrow('storage_failed');
  failing = false;
  const second = await commit();
  expect([first, second].map((receipt) => store.isReceiptCurrent(receipt, 'me'))).toEqual([false, true]);

  const [storageKey = ''] = Object.values(second.manifest.entries).map((entry) => entry.storageKey);
  texts.set(storageKey, 'damaged');
  const signal = AbortSignal.abort('no error');
  await expect(store.loadCheckpoint('me', { signal })).rejects.toMatchObject({ name: 'AbortError', code: 'snapshot_read_cancelled' });
  expect(store.isReceiptCurrent(second, 'me')).toBe(true);
  await expect(store.load('me', 'd', 'a')).rejects.toThrow('snapshot_reference_integrity');
  expect(store.isReceiptCurrent(second, 'me')).toBe(false);
});
