// The account's favourite apps: shown at once, kept on the phone, then in step with the computer.
//
// Changes are folded and saved in the order in which the user makes them, whatever the road, each on top of what is saved: another
// page of the app changes the same favourites. Sending is a queue of its own: it begins after a change and, while something waits,
// whenever a road comes.
import { abortError, isAbort, tellUser } from '../../../lib/coded-error';
import { fieldsOf } from '../../../lib/json';
import { createSingleFlight } from '../../../lib/single-flight';
import { favoriteIds } from '../../../shared/favorites/fold';
import { resolveTransportCapabilities } from '../control-plane/connection/model/transport-capabilities';
import { failureText } from '../control-plane/core/failure-text';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import type { FavoriteLayout } from '../control-plane/storage/model/favorite-layout';
import {
  afterReply,
  type FavoritesCache,
  freshFavorites,
  nextCommands,
  parseFavoritesCache,
  readFavoritesState,
  withImport,
  withOperation,
} from './model/favorites-cache';
import { layoutOf, moveToSlot } from './model/grid-slots';

interface Favorites {
  /** Puts what the phone has kept into the store. */
  restoreFavorites(): Promise<void>;
  /** Settles when it is kept on the phone. */
  setMobileFavorite(id: string, favorite: boolean): Promise<void>;
  /** Gives it a slot of the home page; who stands there takes its place. Places stay on the phone. */
  moveFavorite(id: string, slot: number): Promise<void>;
  /** Sends what waits, and takes over what others have changed. Fails when something still waits. */
  refreshMobileFavorites(): Promise<void>;
}

interface Held {
  /** Environment and account. */
  readonly scope: string;
  readonly cache: FavoritesCache;
  readonly layout: FavoriteLayout;
}

const FAILED = '收藏同步失败';
const leftBehind = () => abortError('favorites_owner_changed');

export function createFavorites({ clock, deps, domains, read, submit, subscribe }: Core, ask: Ask<'computer'>): Favorites {
  const { platform, storage } = deps;
  const loading = createSingleFlight<string>();
  const restoring = createSingleFlight<string>();
  const sending = createSingleFlight<string>();
  let held: Held | null = null;
  /** The account whose computer could not name them. */
  let askedInVain = '';

  const scopeNow = () => {
    const { accountUser, runtimeConfig } = read();
    return accountUser === null ? '' : `${runtimeConfig.environment}.${accountUser.id}`;
  };

  /** `known`: what stands for what nobody has saved yet, or cannot be read now. Without it nothing else may take its place. */
  const load = async (scope: string, known?: Held): Promise<Held> => {
    const cannotRead = (error: unknown) => {
      if (known === undefined) throw error;
      return null;
    };
    const [saved, before] = await Promise.all([storage.loadFavoriteSyncCache(scope).catch(cannotRead), storage.loadFavoriteView(scope)]);
    const clientId = `mobile-${clock.wall()}-${platform.random().toString(36).slice(2)}`;
    const found = parseFavoritesCache(saved) ?? known?.cache ?? freshFavorites(clientId);
    const cache = found.imported ? found : withImport(found, before.ids);
    const layout = Object.keys(before.layout).length === 0 ? (known?.layout ?? {}) : before.layout;
    return { scope, cache, layout: layoutOf(favoriteIds(cache.state), layout) };
  };
  const hold = async (): Promise<Held> => {
    const scope = scopeNow();
    if (scope === '') throw tellUser('请先登录账号');
    if (held?.scope !== scope)
      await loading.join(scope, async () => {
        const loaded = await load(scope);
        if (scopeNow() === scope) held = loaded;
      });
    if (held === null || held.scope !== scopeNow()) throw leftBehind();
    return held;
  };

  /** `failure`: why what waits could not be sent; it stands until that is sent. */
  const publish = async ({ scope, cache, layout }: Held, failure?: string | null) => {
    const ids = favoriteIds(cache.state);
    await submit([
      domains.catalog.update(
        ({ favorites }) => {
          const reason = failure === undefined ? (favorites?.failure ?? null) : failure;
          // The first thing that a computer hears from a phone is its old list.
          const isKnown = askedInVain === scope || !cache.pending.some(({ operation }) => operation.kind === 'import');
          return { favorites: { ids, layout, isKnown, failure: cache.pending.length === 0 ? null : reason } };
        },
        () => scopeNow() === scope,
      ),
    ]);
  };

  /** A changed favourite counts once it is on disk; a changed place is seen under the finger. It is meant for one account alone. */
  const change = (update: (now: Held) => Partial<Held>, meant = scopeNow()) =>
    storage.takeFavoritesTurn(meant, async () => {
      const now = await load(meant, await hold());
      if (scopeNow() !== meant) throw leftBehind();
      const { scope, cache, layout } = { ...now, ...update(now) };
      const ids = favoriteIds(cache.state);
      const next = { scope, cache, layout: layoutOf(ids, layout) };
      const adopt = async () => {
        if (held?.scope === scope) held = next;
        await publish(next);
      };
      if (cache === now.cache) await adopt();
      else await storage.saveFavoriteSyncCache(scope, cache);
      await storage.saveScopedFavoriteView(scope, ids, next.layout);
      if (cache !== now.cache) await adopt();
    });

  const exchange = async (userId: string) => {
    const { scope, cache: known } = await hold();
    const sent = nextCommands(known);
    const question = sent.length === 0 ? ask.computer.read : ask.computer.send;
    const reply = fieldsOf(await question((calls) => calls.appFavorites(userId, sent)));
    if (String(reply['userId']) !== userId) throw tellUser('登录账号已变化，请重新打开收藏');
    const state = readFavoritesState(reply['state']);
    if (state === null) throw tellUser(FAILED);
    await change(({ cache }) => ({ cache: afterReply(cache, sent, state) }), scope);
  };

  const send = async (scope: string): Promise<void> => {
    try {
      await exchange(read().accountUser?.id ?? '');
    } catch (error) {
      if (held === null || held.scope !== scope || isAbort(error)) throw error;
      askedInVain = scope;
      // An older computer keeps no favourites: there is nothing that the user could do.
      const isUnknown = fieldsOf(error)['status'] === 404;
      await publish(held, isUnknown ? null : failureText(error, FAILED));
      throw isUnknown ? abortError('favorites_unsupported') : error;
    }
  };

  const sync = async () => {
    const { scope } = await hold();
    do await sending.join(scope, () => send(scope));
    while (held?.scope === scope && held.cache.pending.length > 0);
  };
  const syncLater = () => {
    sync().catch(() => undefined);
  };

  /** Begins as soon as the account is known; the start asks for it, too, and waits. */
  const restore = () =>
    restoring.join(scopeNow(), async () => {
      await publish(await hold());
    });

  subscribe((state, previous) => {
    const { accountUser, runtimeConfig } = state;
    if (
      accountUser !== null &&
      (accountUser.id !== previous.accountUser?.id || runtimeConfig.environment !== previous.runtimeConfig.environment)
    )
      restore().catch(() => undefined);
    const waits = held !== null && held.cache.pending.length > 0;
    if (waits && resolveTransportCapabilities(state).appRpcCapable && !resolveTransportCapabilities(previous).appRpcCapable) syncLater();
  });

  return {
    restoreFavorites: restore,
    async setMobileFavorite(id, favorite) {
      await change(({ cache }) => ({ cache: withOperation(cache, { kind: 'set', id, favorite }) }));
      syncLater();
    },
    moveFavorite: (id, slot) => change(({ layout }) => ({ layout: moveToSlot(layout, id, slot) })),
    refreshMobileFavorites: sync,
  };
}
