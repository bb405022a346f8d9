// The mini apps that the phone knows: those of the chosen computer and, on a direct road, those of its market. They stand in the
// store, for whoever names, judges or opens one.
import { isAbort, tellUser } from '../../../lib/coded-error';
import { lastingRead } from '../../../lib/lasting-read';
import { createSingleFlight } from '../../../lib/single-flight';
import type { ExtItem, MarketItem } from '../control-plane/clients/model/mini-app-records';
import { resolveTransportCapabilities } from '../control-plane/connection/model/transport-capabilities';
import type { AppMenuTarget } from '../control-plane/core/state';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { mergeApps } from './model/merge-apps';

interface Apps {
  /**
   * Asks the computer again, and its market for what fits `query`, unless both have just answered. Fails when the computer does not
   * say what it has; what the market says may be missing.
   */
  refreshApps(query?: string): Promise<void>;
  /** The same, whenever they were asked last. */
  refreshAppsNow(): Promise<void>;
  /** Null closes the menu. It also goes with the account and the computer. */
  showAppMenu(target: AppMenuTarget | null): Promise<void>;
}

/** An answer of this age is new enough. */
const FRESH_MS = 5000;

export function createApps({ cacheOwner, clock, domains, log, read, submit }: Core, ask: Ask<'computer'>): Apps {
  const { catalog } = domains;
  const flights = createSingleFlight<string>();
  /** What the market has said of apps, for one computer. */
  let offers: { readonly owner: string | null; readonly rows: readonly MarketItem[] } = { owner: null, rows: [] };
  let newest: { readonly asked: string; readonly at: number } | undefined;
  /** Each question has its number: a later one has seen more. */
  let questions = 0;
  let answered = 0;
  let presses = 0;

  const publish = async (owner: string | null, computerApps: readonly ExtItem[], { rows } = offers) => {
    await submit([
      catalog.update(
        ({ apps }) => ({ computerApps, apps: mergeApps(apps, rows, computerApps) }),
        () => cacheOwner() === owner,
      ),
    ]);
  };

  /** Public apps stay known; private ones only as long as the market names them. */
  const askMarket = async (owner: string | null, query: string): Promise<void> => {
    const { results } = await ask.computer.read((calls) => calls.marketSearch(query));
    if (cacheOwner() !== owner) return;
    const named = new Set(results.map(({ id }) => id));
    const known = offers.owner === owner ? offers.rows : [];
    offers = { owner, rows: [...known.filter(({ id, visibility }) => visibility === 'public' && !named.has(id)), ...results] };
  };

  const askBoth = async (owner: string | null, query: string): Promise<void> => {
    const number = ++questions;
    const isLeft = () => cacheOwner() !== owner;
    if (read().connectionState !== 'connected') throw tellUser('请先连接电脑');
    if (offers.owner !== owner) offers = { owner, rows: [] };
    const market = askMarket(owner, query).catch((error: unknown) => {
      if (!isAbort(error)) log('probe', '应用市场暂不可用', false);
    });
    // The list names the digests of the packages: nobody in the home network may change it.
    const computerApps = await lastingRead(() => ask.computer.sealed((calls) => calls.listExt()), isLeft);
    if (isLeft() || number < answered) return;
    answered = number;
    await publish(owner, computerApps);
    await market;
    if (!isLeft() && number === answered) await publish(owner, computerApps);
  };

  /** What makes an answer old before its time: another computer, news of its apps, and a road on which the market answers. */
  const nameOf = (owner: string | null, query: string) =>
    JSON.stringify([owner, read().extCatalogVersion, resolveTransportCapabilities(read()).appRpcCapable, query]);

  const refresh = (query: string, flight?: string) => {
    const owner = cacheOwner();
    const asked = nameOf(owner, query);
    return flights.join(flight ?? asked, async () => {
      await askBoth(owner, query);
      newest = { asked, at: clock.monotonic() };
    });
  };

  return {
    async refreshApps(query = '') {
      if (newest?.asked !== nameOf(cacheOwner(), query) || clock.monotonic() - newest.at >= FRESH_MS) await refresh(query);
    },
    refreshAppsNow: () => refresh('', `now ${++presses}`),
    async showAppMenu(appMenu) {
      await submit([catalog.update(() => ({ appMenu }))]);
    },
  };
}
