// What the phone remembers of the user's mini apps: the ones used lately, the favourites and their places, and the lists
// that screens show before the computer has answered.
import type { Clock } from '../../../../lib/clock';
import { fieldsOf, isName, isRecord, isWhole, listOf, parseJson } from '../../../../lib/json';
import { createSerialQueue } from '../../../../lib/serial-queue';
import type { RawKeys } from './content-cache-store';
import type { FavoriteLayout } from './model/favorite-layout';
import { decodeRecentApps, upsertRecentApp } from './model/recent-apps';
import { readStored } from './stored-json';

interface AppShelfDeps {
  readonly store: RawKeys;
  readonly clock: Pick<Clock, 'wall'>;
}

/** The apps screen as it was last shown. */
interface AppsPageCache {
  readonly rows: readonly unknown[];
  readonly flags: Readonly<Record<string, boolean>>;
  readonly at: number;
}

/** The rail of apps as it was last shown. */
interface RailAppsCache {
  readonly rows: readonly unknown[];
  readonly updateFlags: Readonly<Record<string, boolean>>;
  readonly at: number;
}

const keys = {
  recent: 'orvo.mobile.recent-apps',
  favorites: 'orvo.mobile.favorites',
  layout: 'orvo.mobile.fav-layout',
  adopter: 'orvo.mobile.favorites.legacy-owner',
  sync: 'orvo.mobile.favorites.sync.',
  appsPage: 'orvo.mobile.apps-page',
  rail: 'orvo.mobile.rail-apps',
  icons: 'orvo.mobile.app-icons',
  groupStyle: 'orvo.mobile.group-style.',
} as const;

type FavoriteKey = typeof keys.favorites | typeof keys.layout;

export function createAppShelf({ store, clock }: AppShelfDeps) {
  const recording = createSerialQueue();
  const save = (key: string, value: unknown) => store.write(key, JSON.stringify(value));

  /** Favourites from before there were accounts go to the first account that looks for its own, and to no other. */
  const readFavorites = async (key: FavoriteKey, scope: string): Promise<unknown> => {
    const own = await store.read(`${key}.${scope}`);
    if (own !== null) return parseJson(own);
    const adopter = await store.read(keys.adopter);
    if (adopter && adopter !== `.${scope}`) return undefined;
    const unscoped = await store.read(key);
    if (unscoped === null) return undefined;
    await store.write(keys.adopter, `.${scope}`);
    await store.write(`${key}.${scope}`, unscoped);
    return parseJson(unscoped);
  };

  /** A list that belongs to an account and its computer; for anybody else there is none. */
  const readOwned = async (key: string, owner: string) => {
    const cache = await readStored(store, key);
    return isRecord(cache) && cache['owner'] === owner && Array.isArray(cache['rows']) ? cache : null;
  };

  /** Fails when it cannot be read: what the user has marked may be nowhere else. */
  const loadFavoriteSyncCache = async (scope: string): Promise<unknown> => parseJson(await store.read(keys.sync + scope)) ?? null;

  return {
    loadRecentApps: async () => decodeRecentApps(await readStored(store, keys.recent)),
    recordRecentApp: (id: string) =>
      recording.run(async () => {
        const recent = decodeRecentApps(parseJson(await store.read(keys.recent)));
        await save(keys.recent, upsertRecentApp(recent, id, clock.wall()));
      }),

    /** `scope` is environment and account, joined by a dot. */
    async loadFavoriteView(scope: string): Promise<{ readonly ids: readonly string[]; readonly layout: FavoriteLayout }> {
      const ids = listOf(await readFavorites(keys.favorites, scope).catch(() => undefined));
      const layout = await readFavorites(keys.layout, scope).catch(() => undefined);
      const places = isRecord(layout) ? Object.entries(layout) : [];
      return {
        ids: ids.filter(isName),
        layout: Object.fromEntries(places.filter((place): place is [string, number] => place[0] !== '' && isWhole(place[1]))),
      };
    },
    async saveScopedFavoriteView(scope: string, ids: readonly string[], layout: FavoriteLayout): Promise<void> {
      await save(`${keys.layout}.${scope}`, layout);
      await save(`${keys.favorites}.${scope}`, ids);
    },
    loadFavoriteSyncCache,
    saveFavoriteSyncCache: (scope: string, cache: unknown) => save(keys.sync + scope, cache),

    async loadAppsPageCache(owner: string): Promise<AppsPageCache | null> {
      const cache = await readOwned(keys.appsPage, owner);
      if (cache === null) return null;
      const { rows, flags, at } = cache as Partial<AppsPageCache>;
      return { rows: rows ?? [], flags: flags ?? {}, at: typeof at === 'number' ? at : 0 };
    },
    saveAppsPageCache: (owner: string, cache: AppsPageCache) => save(keys.appsPage, { owner, ...cache }),

    /** Each as `[id, …]`, however it was saved. */
    loadAppIcons: async (owner: string): Promise<readonly unknown[]> => listOf((await readOwned(keys.icons, owner))?.['rows']),
    saveAppIcons: (owner: string, rows: readonly unknown[]) => save(keys.icons, { owner, rows }),

    async loadRailAppsCache(owner: string): Promise<RailAppsCache | null> {
      const cache = await readOwned(keys.rail, owner);
      return typeof cache?.['at'] === 'number' ? (cache as unknown as RailAppsCache) : null;
    },
    saveRailAppsCache: (owner: string, cache: RailAppsCache) => save(keys.rail, { owner, ...cache }),

    /** All of it is on the computers, but for favourites of this account that none has heard of. */
    async forgetApps(scope: string): Promise<void> {
      const isSynced = await loadFavoriteSyncCache(scope).then(
        (cache) => listOf(fieldsOf(cache)['pending']).length === 0,
        () => false,
      );
      const favorites = [keys.favorites, keys.layout].flatMap((key) => [key, `${key}.${scope}`]);
      const synced = isSynced ? [keys.sync + scope] : [];
      await Promise.all([keys.recent, keys.appsPage, keys.rail, ...favorites, ...synced].map((key) => store.delete(key)));
    },

    loadToolGroupStyle: (scope: string) => store.read(keys.groupStyle + scope),
    saveToolGroupStyle: (scope: string, style: string) => store.write(keys.groupStyle + scope, style),
  };
}
