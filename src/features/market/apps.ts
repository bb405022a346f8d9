// The mini apps that the phone knows: those of the chosen computer and, on a direct road, those of its market. They stand in the
// store, for whoever names, judges or opens one. Until the computer answers, they are those that it had before.
import { isAbort, tellUser } from '../../../lib/coded-error';
import { fieldsOf } from '../../../lib/json';
import { keepSame } from '../../../lib/keep-same';
import { lastingRead } from '../../../lib/lasting-read';
import { sameFact } from '../../../lib/same-fact';
import { createSingleFlight } from '../../../lib/single-flight';
import type { ComputerCalls } from '../control-plane/clients/computer';
import type { ExtItem, MarketItem } from '../control-plane/clients/model/mini-app-records';
import { resolveTransportCapabilities } from '../control-plane/connection/model/transport-capabilities';
import type { AppMenuTarget } from '../control-plane/core/state';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { remotePackageChanged } from '../mini-apps/model/package-record';
import { type Review, readReviews } from './model/market-answers';
import { mergeApps } from './model/merge-apps';
import { readRemembered, rememberedOf } from './model/remembered-apps';

interface Apps {
  /**
   * Asks the computer again, and its market for what fits `query`, unless both have just answered. Fails when the computer does not
   * say what it has; what the market says may be missing.
   */
  refreshMobileApps(query?: string): Promise<void>;
  /** The same, whenever they were asked last. */
  refreshAppsNow(): Promise<void>;
  /** Settles when the list says what has become of it. */
  installApp(id: string): Promise<void>;
  /** `known`: the reviews that there were before; null when nobody has read them, and this one cannot be told from them. */
  reviewApp(id: string, review: Review, known: readonly Review[] | null): Promise<void>;
  /** What the market says of one app. */
  refreshOffer(id: string): Promise<void>;
  /** Puts the apps of before into the store, as long as nobody knows better. */
  restoreApps(): Promise<void>;
  /** Null closes the menu. It also goes with the app, the computer and the account. */
  showAppMenu(target: AppMenuTarget | null): Promise<void>;
}

/** An answer of this age is new enough. */
const FRESH_MS = 5000;

export function createApps(core: Core, ask: Ask<'computer' | 'packages'>): Apps {
  const { cacheOwner, clock, deps, domains, log, read, submit, subscribe } = core;
  const { catalog } = domains;
  const flights = createSingleFlight<string>();
  /** What the market has said of apps, for one computer. */
  let offers: { readonly owner: string | null; readonly rows: readonly MarketItem[] } = { owner: null, rows: [] };
  let newest: { readonly asked: string; readonly at: number } | undefined;
  /** Each question has its number: a later one has seen more. */
  let questions = 0;
  let answered = 0;
  let presses = 0;

  const offersOf = (owner: string | null) => (offers.owner === owner ? offers.rows : []);

  /** Public apps stay known; private ones only as long as the market names them. */
  const addOffers = (owner: string | null, found: readonly MarketItem[], isAll: boolean) => {
    const named = new Set(found.map(({ id }) => id));
    const kept = offersOf(owner).filter(({ id, visibility }) => !named.has(id) && (!isAll || visibility === 'public'));
    offers = { owner, rows: [...kept, ...found] };
  };

  const publish = async (owner: string | null, items: readonly ExtItem[], outdatedApps: ReadonlySet<string>, onlyFirst = false) => {
    await submit([
      catalog.update(
        ({ apps, computerApps, appMenu }) => {
          const before = new Map(computerApps?.map((app) => [app.id, app]));
          const same = (app: ExtItem) => (sameFact(before.get(app.id), app) ? (before.get(app.id) ?? app) : app);
          const next = keepSame(computerApps ?? [], items.map(same));
          const isGone = appMenu !== null && before.has(appMenu.id) && next.every(({ id }) => id !== appMenu.id);
          return {
            computerApps: next,
            outdatedApps,
            apps: mergeApps(apps, offersOf(owner), next),
            ...(isGone && { appMenu: null }),
          };
        },
        () => cacheOwner() === owner && !(onlyFirst && read().computerApps !== null),
      ),
    ]);
  };

  const outdatedOf = async (items: readonly ExtItem[]): Promise<ReadonlySet<string>> => {
    const here = new Map((await ask.packages.installedList()).map(({ record }) => [record.pluginId, record]));
    return new Set(
      items.flatMap((item) => {
        const record = here.get(item.id);
        return item.hasMobileUi && (record === undefined || remotePackageChanged(record, item)) ? [item.id] : [];
      }),
    );
  };

  const keep = (owner: string | null, items: readonly ExtItem[], outdated: ReadonlySet<string>) => {
    const flags = Object.fromEntries([...outdated].map((id) => [id, true]));
    if (owner !== null)
      void deps.storage.saveAppsPageCache(owner, { rows: items.map(rememberedOf), flags, at: clock.wall() }).catch(() => undefined);
  };

  const askBoth = async (owner: string | null, query: string): Promise<void> => {
    const number = ++questions;
    const isLeft = () => cacheOwner() !== owner;
    if (read().connectionState !== 'connected') throw tellUser('请先连接电脑');
    const market = ask.computer
      .read((calls) => calls.marketSearch(query))
      .then(
        ({ results }) => {
          if (!isLeft()) addOffers(owner, results, true);
        },
        (error: unknown) => {
          if (!isAbort(error)) log('probe', '应用市场暂不可用', false);
        },
      );
    // The list names the digests of the packages: nobody in the home network may change it.
    const items = await lastingRead(() => ask.computer.sealed((calls) => calls.listExt()), isLeft);
    const outdated = await outdatedOf(items).catch(() => read().outdatedApps);
    const isLast = () => !isLeft() && number >= answered;
    if (!isLast()) return;
    answered = number;
    keep(owner, items, outdated);
    await publish(owner, items, outdated);
    await market;
    if (isLast()) await publish(owner, items, outdated);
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

  const refreshNow = () => refresh('', `now ${++presses}`);

  const markInstalling = async (id: string, installing: boolean, isOwn: () => boolean) => {
    await submit([
      catalog.update(({ installingApps }) => {
        const next = new Set(installingApps);
        if (installing) next.add(id);
        else next.delete(id);
        return { installingApps: next };
      }, isOwn),
    ]);
  };

  const isListed = (id: string) => read().computerApps?.some((app) => app.id === id) === true;

  const install = async (id: string) => {
    const look = async () => {
      await refreshNow();
      return isListed(id) ? { ok: true } : undefined;
    };
    const { ok, error } = await ask.computer.write<{ readonly ok: boolean; readonly error?: string }>(
      (calls) => calls.marketInstall(id),
      look,
    );
    if (!ok && (await look().catch(() => undefined)) === undefined) throw tellUser(error || '安装失败');
  };

  /** Begins as soon as the computer is known; the start asks for it, too, and waits. */
  const restore = async () => {
    const owner = cacheOwner();
    if (owner === null || read().computerApps !== null) return;
    await flights.join(`restore ${owner}`, async () => {
      const saved = await deps.storage.loadAppsPageCache(owner);
      if (saved !== null) await publish(owner, readRemembered(saved.rows), new Set(Object.keys(saved.flags)), true);
    });
  };
  let known = cacheOwner();
  subscribe(() => {
    const owner = cacheOwner();
    if (owner === known) return;
    known = owner;
    restore().catch(() => undefined);
  });

  return {
    async refreshMobileApps(query = '') {
      if (newest?.asked !== nameOf(cacheOwner(), query) || clock.monotonic() - newest.at >= FRESH_MS) await refresh(query);
    },
    refreshAppsNow: refreshNow,
    async installApp(id) {
      if (read().installingApps.has(id)) return;
      const owner = cacheOwner();
      const isOwn = () => cacheOwner() === owner;
      await markInstalling(id, true, isOwn);
      try {
        await install(id);
        await refreshNow().catch((error: unknown) => {
          // A page that follows the list may have had it.
          if (!isListed(id)) throw tellUser('应用已安装，但应用列表暂时无法读取', { cause: error });
        });
      } finally {
        await markInstalling(id, false, isOwn);
      }
    },
    async reviewApp(id, { score, comment }, known) {
      const countIn = (all: readonly Review[]) => all.filter((one) => one.score === score && one.comment === comment).length;
      const look = async () => {
        const now = readReviews(await ask.computer.read((calls) => calls.appReviews(id)));
        return countIn(now) > countIn(known ?? []) ? { ok: true, error: '' } : undefined;
      };
      const submitReview = (calls: ComputerCalls) => calls.submitAppReview(id, score, comment);
      const { ok, error } = await ask.computer.write(submitReview, known === null ? undefined : look);
      if (!ok) throw tellUser(error || '评论提交失败');
    },
    async refreshOffer(id) {
      const owner = cacheOwner();
      const offer = await ask.computer
        .read((calls) => calls.marketDetail(id))
        .catch((error: unknown) => {
          throw fieldsOf(error)['status'] === 404 ? tellUser('未找到该应用', { cause: error }) : error;
        });
      if (cacheOwner() !== owner) return;
      addOffers(owner, [offer], false);
      await submit([
        catalog.update(
          ({ apps, computerApps }) => ({ apps: mergeApps(apps, offersOf(owner), computerApps ?? []) }),
          () => cacheOwner() === owner,
        ),
      ]);
    },
    restoreApps: restore,
    async showAppMenu(appMenu) {
      await submit([catalog.update(() => ({ appMenu }))]);
    },
  };
}
