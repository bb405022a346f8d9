import { expect, it } from 'vitest';
import {
  emptyFavorites,
  applyFavoriteCommand,
  favoriteIds,
  type FavoriteCommand,
  type FavoritesState,
} from '../../../shared/favorites/fold';
import { connectedSeed, openCore } from '../../../tests/core';
import type { Surroundings } from '../../../tests/memory-runtime';
import { createStorageProcess } from '../../platform/storage-faults';
import type { Computer, ComputerCalls } from '../control-plane/clients/computer';
import { DirectOnlyUnavailableError } from '../control-plane/clients/model/request-errors';
import { createFavorites } from './favorites';
import { appsBySlot, favSlotFromPosition, slotCount } from './model/grid-slots';

const account = connectedSeed.accountUser.id;

/** A computer that folds like a real one, beside a phone with what was saved before. */
function openFavorites(saved: Readonly<Record<string, unknown>> = {}, surroundings: Surroundings = {}) {
  const world = openCore({ seed: connectedSeed, surroundings });
  const engine = {
    state: emptyFavorites() as FavoritesState,
    batches: [] as number[],
    failure: undefined as Error | undefined,
    userId: account as string,
  };
  const calls = {
    async appFavorites(_user: string, commands: readonly FavoriteCommand[]) {
      await Promise.resolve();
      if (engine.failure !== undefined) throw engine.failure;
      engine.batches.push(commands.length);
      engine.state = commands.reduce(applyFavoriteCommand, engine.state);
      return { ok: true, userId: engine.userId, state: engine.state };
    },
  } as unknown as ComputerCalls;
  const ask = (question: (given: ComputerCalls) => unknown) => question(calls);
  const storage = world.core.deps.storage;
  return {
    ...world,
    engine,
    storage,
    async start() {
      for (const [scope, ids] of Object.entries(saved)) await storage.saveScopedFavoriteView(scope, ids as string[], {});
      return createFavorites(world.core, { computer: { read: ask, send: ask } as unknown as Computer, later: {} });
    },
    shown: () => world.read().favorites,
  };
}
const scope = `${connectedSeed.runtimeConfig.environment}.${account}`;

it('keeps what is marked without a road at once and in order, and sends it when there is one', async () => {
  const { start, engine, shown, storage } = openFavorites({ [scope]: ['old', 'not an id', 'old'] });
  const favorites = await start();
  await favorites.restoreFavorites();
  expect(shown()).toEqual({ ids: ['old'], layout: { old: 0 }, isKnown: false, failure: null });

  engine.failure = new DirectOnlyUnavailableError('需要直连');
  await Promise.all([
    favorites.setMobileFavorite('tea', true),
    favorites.setMobileFavorite('2048', true),
    favorites.moveFavorite('tea', 0),
  ]);
  await expect(favorites.refreshMobileFavorites()).rejects.toThrow('需要直连');
  // Whole numbers stand first in every JSON object: phone and computer show them alike.
  expect(shown()).toMatchObject({ layout: { tea: 0, old: 1, '2048': 2 }, failure: '需要直连' });
  expect((await storage.loadFavoriteView(scope)).layout).toEqual({ tea: 0, old: 1, '2048': 2 });

  engine.failure = undefined;
  await favorites.refreshMobileFavorites();
  expect([favoriteIds(engine.state), shown()]).toMatchObject([shown()?.ids, { isKnown: true, failure: null }]);
  expect(engine.batches.reduce((sum, count) => sum + count, 0)).toBe(3);
});

it('sends long lists in pieces, and takes over what another device has changed', async () => {
  const many = Array.from({ length: 1100 }, (_, at) => `app-${at}`);
  const { start, engine, shown } = openFavorites({ [scope]: many });
  const favorites = await start();
  for (let at = 0; at < 120; at++) await favorites.setMobileFavorite('app-0', at % 2 === 0);
  await favorites.refreshMobileFavorites();
  expect([engine.batches.at(-1), Object.keys(engine.state.entries).length, shown()?.ids.length]).toEqual([expect.any(Number), 1100, 1099]);
  engine.state = applyFavoriteCommand(engine.state, { clientId: 'pc', sequence: 1, operation: { kind: 'set', id: 'new', favorite: true } });
  await favorites.refreshMobileFavorites();
  expect(shown()?.ids.at(-1)).toBe('new');
});

it('takes nothing from a computer of another account, and is silent towards one that keeps no favourites', async () => {
  const { start, engine, shown } = openFavorites();
  const favorites = await start();
  engine.userId = 'somebody';
  await favorites.setMobileFavorite('tea', true);
  await expect(favorites.refreshMobileFavorites()).rejects.toThrow('登录账号已变化');
  expect(shown()).toMatchObject({ ids: ['tea'], failure: '登录账号已变化，请重新打开收藏' });
  engine.failure = Object.assign(new Error('old'), { status: 404 });
  await favorites.refreshMobileFavorites().catch(() => undefined);
  expect(shown()).toMatchObject({ ids: ['tea'], isKnown: true, failure: null });
});

it('keeps what the user marks in two pages of the app', async () => {
  const { start, engine } = openFavorites();
  const pages = [await start(), await start()] as const;
  for (const page of pages) await page.refreshMobileFavorites();
  await pages[0].setMobileFavorite('tea', true);
  await Promise.all([pages[1].setMobileFavorite('coffee', true), pages[0].setMobileFavorite('milk', true)]);
  await pages[0].refreshMobileFavorites();
  expect(favoriteIds(engine.state)).toEqual(['tea', 'coffee', 'milk']);
});

it('keeps the places of apps while the phone cannot read what it has saved', async () => {
  const { start, shown, storage } = openFavorites({ [scope]: ['tea', 'milk'] });
  const favorites = await start();
  await favorites.moveFavorite('tea', 5);
  storage.loadFavoriteView = () => Promise.resolve({ ids: [], layout: {} });
  storage.loadFavoriteSyncCache = () => Promise.reject(new Error('cannot read'));
  await favorites.setMobileFavorite('coffee', true);
  expect(shown()?.layout).toEqual({ tea: 5, milk: 1, coffee: 0 });
});

it('loses nothing that no computer has heard of while the phone cannot read what it has saved', async () => {
  let isBroken = false;
  const process = createStorageProcess(({ kind }) => (isBroken && kind === 'read' ? 'fail' : undefined));
  const { start, engine, storage } = openFavorites({}, { process });
  engine.failure = new Error('down');
  await (await start()).setMobileFavorite('tea', true);
  isBroken = true;
  // The user signs out, and comes back.
  await storage.forgetCopies(scope).catch(() => undefined);
  const favorites = await start();
  await expect(favorites.setMobileFavorite('coffee', true)).rejects.toThrow('storage_failed');
  isBroken = false;
  engine.failure = undefined;
  await favorites.refreshMobileFavorites();
  expect(favoriteIds(engine.state)).toEqual(['tea']);
});

it('gives nobody what was asked or marked for the account before', async () => {
  const { start, engine, shown, read, core } = openFavorites();
  const favorites = await start();
  await favorites.setMobileFavorite('tea', true);
  await favorites.refreshMobileFavorites();
  const late = [favorites.refreshMobileFavorites(), favorites.setMobileFavorite('coffee', true)];
  const other = { ...connectedSeed.accountUser, id: '8' };
  await core.submit([
    core.domains.account.acceptSession({ accessToken: 'account-token', refreshToken: '' }, other, connectedSeed.runtimeConfig),
  ]);
  await Promise.allSettled(late);
  engine.failure = new Error('down');
  await favorites.restoreFavorites();
  expect([read().accountUser?.id, shown()?.ids]).toEqual(['8', []]);
});

it('gives every favourite a slot, and finds the one under a finger in every width', () => {
  const slots = appsBySlot(['a', 'b', 'c', 'd'], { a: 5, b: 5, c: 0 });
  expect([...slots].toSorted(([one], [other]) => one - other)).toEqual([
    [0, 'c'],
    [1, 'b'],
    [2, 'd'],
    [5, 'a'],
  ]);
  expect([slotCount(slots, 4), slotCount(new Map([[3, 'a']]), 4), slotCount(new Map(), 4)]).toEqual([12, 8, 0]);
  for (let width = 76; width < 1300; width++) {
    const columns = Math.floor(width / 76);
    const under = Array.from({ length: columns }, (_, at) =>
      favSlotFromPosition((width * (at + 0.01)) / columns, 90, { width, rowHeight: 82, slots: 40 }),
    );
    expect(under).toEqual(under.map((_, at) => columns + at));
  }
  const grid = { width: 380, rowHeight: 82, slots: 10 };
  expect([
    favSlotFromPosition(-1, 5, grid),
    favSlotFromPosition(5, -1, grid),
    favSlotFromPosition(900, 5, grid),
    favSlotFromPosition(5, 900, grid),
  ]).toEqual([null, null, 4, 9]);
});
