import { expect, it } from 'vitest';
import { createMemoryContentCache } from '../../../platform/content-cache/memory';
import { createMemorySecureStore } from '../../../platform/secure-store/memory';
import { createStorageProcess, type StorageFault } from '../../../platform/storage-faults';
import { ContentCacheStore, OUTBOX_KEY } from './content-cache-store';
import { SecureStoreRaw } from './secure-store-raw';

const FACT = 'orvo.mobile.snapshot.v1.fact';
const UNSAFE = 'orvo.mobile.draft.v1.a:b';

function open(cached: Record<string, string>, old: Record<string, string>, decide?: () => StorageFault | undefined) {
  const texts = new Map(Object.entries(cached));
  const raw = new Map(Object.entries(old));
  const cache = createMemoryContentCache(texts, createStorageProcess(decide));
  const listed = { ...cache, listLegacyContentCacheKeys: () => Promise.resolve([...Object.keys(old), FACT]) };
  return { texts, raw, store: new ContentCacheStore(listed, new SecureStoreRaw(createMemorySecureStore(raw))) };
}

it('reads a record from its old place once and moves it', async () => {
  const { texts, raw, store } = open({}, { [FACT]: 'old', plain: 'raw' });
  expect(await store.read(FACT)).toBe('old');
  expect([texts.get(FACT), raw.has(FACT)]).toEqual(['old', false]);
  expect(await store.read('plain')).toBe('raw');
  await store.write(UNSAFE, 'draft');
  expect(texts.get(UNSAFE)).toBe('draft');
});

it('never takes an old outbox for one that cannot be read', async () => {
  const { raw, store } = open({}, { [OUTBOX_KEY]: 'old', [FACT]: 'old' }, () => 'fail');
  await expect(store.read(OUTBOX_KEY)).rejects.toThrow('storage_failed');
  expect(await store.read(FACT)).toBe('old');
  await expect(store.write(FACT, 'new')).rejects.toThrow('storage_failed');
  expect(raw.get(FACT)).toBe('old');
});

it('migrates every old record once, and a newer one wins', async () => {
  const { texts, raw, store } = open({ [FACT]: 'new' }, { [FACT]: 'old', [OUTBOX_KEY]: '[]', other: 'stays' });
  expect(await Promise.all([store.migrate(), store.migrate()])).toEqual([2, 2]);
  expect([texts.get(FACT), texts.get(OUTBOX_KEY), [...raw.keys()]]).toEqual(['new', '[]', ['other']]);
});
