import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createMemoryFiles } from '../../../platform/files/memory';
import { createStorageProcess } from '../../../platform/storage-faults';
import { createAppPageStateStorage } from './app-page-state-storage';
import { createAppShelf } from './app-shelf';
import { addFavoriteToLayout, firstEmptySlot, placeAtEmptySlot, removeFavoriteFromLayout, swapLayoutSlots } from './model/favorite-layout';

const clock = createManualClock(1000);

function shelf(texts = new Map<string, string>()) {
  const store = {
    read: (key: string) => Promise.resolve(texts.get(key) ?? null),
    write: async (key: string, text: string) => void texts.set(key, text),
    delete: async (key: string) => void texts.delete(key),
  };
  return createAppShelf({ store, clock });
}

it('remembers the ten apps used last, also when two are opened at once', async () => {
  const apps = shelf(new Map([['orvo.mobile.recent-apps', '[{"id":""},{"id":"old","openedAt":1},{"id":"new","openedAt":900}]']]));
  await Promise.all(['a', 'old', 'b'].map((id) => apps.recordRecentApp(id)));
  expect((await apps.loadRecentApps()).map(({ id }) => id)).toEqual(['b', 'old', 'a', 'new']);
  for (let at = 0; at < 12; at++) await apps.recordRecentApp(`app${at}`);
  expect(await apps.loadRecentApps()).toHaveLength(10);
});

it('gives old favourites to the first account that looks for its own, and keeps each to itself', async () => {
  const apps = shelf(
    new Map([
      ['orvo.mobile.favorites', '["a","",3]'],
      ['orvo.mobile.fav-layout', '{"a":2,"b":-1,"c":0.5,"":1}'],
    ]),
  );
  expect(await apps.loadFavoriteView('test.ann')).toEqual({ ids: ['a'], layout: { a: 2 } });
  await apps.saveScopedFavoriteView('test.ann', ['a', 'b'], { a: 2, b: 0 });
  expect(await apps.loadFavoriteView('test.bob')).toEqual({ ids: [], layout: {} });
  expect(await apps.loadFavoriteView('test.ann')).toEqual({ ids: ['a', 'b'], layout: { a: 2, b: 0 } });

  await apps.saveAppsPageCache('ann on pc1', { rows: [{ id: 'secret' }], flags: {}, at: 5 });
  expect(await apps.loadAppsPageCache('ann on pc1')).toMatchObject({ rows: [{ id: 'secret' }], at: 5 });
  expect(await apps.loadAppsPageCache('bob on pc1')).toBeNull();
});

it('changes the places of favourites, or answers the very same layout', () => {
  const layout = { a: 0, b: 1, c: 3 };
  expect([firstEmptySlot(layout), firstEmptySlot({})]).toEqual([2, 0]);
  expect(addFavoriteToLayout(layout, '__proto__')).toEqual(Object.fromEntries([...Object.entries(layout), ['__proto__', 2]]));
  expect(swapLayoutSlots(layout, 'a', 'c')).toEqual({ a: 3, b: 1, c: 0 });
  expect(placeAtEmptySlot(layout, 'a', 2)).toEqual({ a: 2, b: 1, c: 3 });
  const unchanged = [
    addFavoriteToLayout(layout, 'a'),
    removeFavoriteFromLayout(layout, 'x'),
    swapLayoutSlots(layout, 'a', 'x'),
    placeAtEmptySlot(layout, 'a', 3),
    placeAtEmptySlot(layout, 'x', 5),
  ];
  for (const same of unchanged) expect(same).toBe(layout);
});

it('finds the last page of a mini app again, wherever a save was cut off', async () => {
  const page = (text: string) => ({ path: 'list', pageState: { text }, navigation: { version: 1, paths: ['home', 'list'] } });
  const start = (entries: Parameters<typeof createMemoryFiles>[0], process = createStorageProcess()) =>
    createAppPageStateStorage({ files: createMemoryFiles(entries, process), clock });
  for (let last = 0, ended = true; ended; last++) {
    const entries: NonNullable<Parameters<typeof createMemoryFiles>[0]> = new Map();
    await start(entries).saveAppPageState('app', 'p1', page('old'), 'me');
    const process = createStorageProcess(({ kind, number }) => (kind === 'change' && number > last ? 'end-half' : undefined));
    await start(entries, process)
      .saveAppPageState('app', 'p1', page('new'), 'me')
      .catch(() => undefined);
    ({ ended } = process);
    expect(await start(entries).loadAppPageState('app', 'me')).toEqual({ pageId: 'p1', at: 1000, ...page(ended ? 'old' : 'new') });
    expect(await start(entries).loadAppPageState('app', 'you')).toBeNull();
  }
  const storage = start(new Map());
  const overhead = '{"t":""}'.length;
  await storage.saveAppPageState('app', 'p', { pageState: { t: '中'.repeat(2728) } }, 'me');
  await expect(storage.saveAppPageState('app', 'p', { pageState: { t: 'x'.repeat(8193 - overhead) } }, 'me')).rejects.toThrow(
    'app_page_state_over_budget',
  );
  await storage.saveAppPageState('app', 'p', { pageState: ['no object'], navigation: { version: 1, paths: ['p', 'p'] } }, 'me');
  expect(await storage.loadAppPageState('app', 'me')).toEqual({ pageId: 'p', at: 1000 });
});
