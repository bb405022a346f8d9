import { expect, it } from 'vitest';
import { connectedSeed, openCore } from '../../../tests/core';
import type { Computer, ComputerCalls } from '../control-plane/clients/computer';
import type { ExtItem, MarketItem } from '../control-plane/clients/model/mini-app-records';
import { createApps } from './apps';
import { mergeApps } from './model/merge-apps';

const own = (id: string, more: Partial<ExtItem> = {}) =>
  ({
    id,
    installationState: 'installed',
    name: `${id} 本机`,
    version: '1',
    description: 'own',
    status: 'ready',
    hasMobileUi: true,
    ...more,
  }) as ExtItem;
const offer = (id: string, more: Partial<MarketItem> = {}): MarketItem => ({
  id,
  name: id,
  version: '2',
  description: 'offered',
  tags: ['mobile'],
  iconUrl: 'icon',
  installed: false,
  localVersion: null,
  status: null,
  downloads: 3,
  visibility: 'public',
  ...more,
});

it('takes name, status and pages of an app from the computer, and the rest from the market', () => {
  const apps = mergeApps(
    [],
    [offer('both', { visibility: 'private' }), offer('offered')],
    [own('own'), own('both', { hasMobileUi: false })],
  );
  expect(apps).toEqual([
    { ...offer('both'), name: 'both 本机', status: 'ready', installed: true, hasMobileUi: false, visibility: 'private' },
    offer('offered'),
    {
      id: 'own',
      name: 'own 本机',
      version: '1',
      localVersion: '1',
      description: 'own',
      status: 'ready',
      tags: [],
      iconUrl: '',
      downloads: 0,
      installed: true,
      hasMobileUi: true,
    },
  ]);
  // Each keeps its place, what is gone from both goes, and an app that only the computer has gets its new version.
  const later = mergeApps(apps, [offer('new'), offer('offered')], [own('own', { version: '9' })]);
  expect(later.map(({ id, version }) => `${id} ${version}`)).toEqual(['offered 2', 'own 9', 'new 2']);
  expect(mergeApps(later, [offer('new'), offer('offered')], [own('own', { version: '9' })])).toBe(later);
});

function lateAnswer() {
  let answer: (items: ExtItem[]) => void = () => undefined;
  const late = new Promise<ExtItem[]>((resolve) => {
    answer = resolve;
  });
  return { late, answer };
}

function openApps() {
  const world = openCore({ seed: connectedSeed });
  let market: Promise<{ results: MarketItem[] }> = Promise.reject(new Error('no direct road'));
  market.catch(() => undefined);
  const calls = {
    listExt: () => lists.shift() ?? Promise.resolve([]),
    marketSearch: () => market,
    marketInstall: () => Promise.resolve({ ok: true }),
  } as unknown as ComputerCalls;
  const lists: Promise<ExtItem[]>[] = [];
  const ask = (question: (given: ComputerCalls) => unknown) => question(calls);
  const computer = { read: ask, sealed: ask, write: ask };
  const apps = createApps(world.core, {
    computer: computer as unknown as Computer,
    packages: { installedList: () => Promise.resolve([]) } as never,
    later: {},
  });
  return {
    ...world,
    apps,
    lists,
    ids: () => world.read().apps.map(({ id }) => id),
    sell(...rows: MarketItem[]) {
      market = Promise.resolve({ results: rows });
    },
  };
}

it('lists the apps of the chosen computer without its market, and asks anew after five seconds or for another one', async () => {
  const { apps, lists, core, clock, read, ids, sell } = openApps();
  lists.push(Promise.resolve([own('first')]), Promise.resolve([own('second')]));
  await Promise.all([apps.refreshMobileApps(), apps.refreshMobileApps()]);
  expect([ids(), read().computerApps?.length]).toEqual([['first'], 1]);
  await clock.advance(5000);
  sell(offer('offered'));
  await apps.refreshMobileApps();
  await apps.refreshMobileApps();
  expect([ids(), lists.length]).toEqual([['offered', 'second'], 0]);

  // The next start has them before the computer answers.
  await clock.advance(0);
  expect(await core.deps.storage.loadAppsPageCache(core.cacheOwner() ?? '')).toMatchObject({
    rows: [{ id: 'second' }],
    flags: { second: true },
  });

  // What the former computer answers late is not the next one's.
  const slowList = lateAnswer();
  lists.push(slowList.late);
  await apps.showAppMenu({ id: 'second' });
  const late = apps.refreshAppsNow();
  await core.submit([core.domains.device.clearBinding(false), core.domains.connection.deviceSelected()], { givesUp: 'computer' });
  slowList.answer([own('late')]);
  await late.catch(() => undefined);
  expect([ids(), read().computerApps, read().appMenu]).toEqual([[], null, null]);
});

it('leaves the last word to the question that was asked last', async () => {
  const { apps, lists, core, ids } = openApps();
  const slowList = lateAnswer();
  lists.push(slowList.late, Promise.resolve([own('kept')]));
  const slow = apps.refreshMobileApps();
  await core.submit([core.domains.catalog.bumpVersion()]);
  await apps.refreshMobileApps();
  slowList.answer([own('kept'), own('removed')]);
  await slow;
  expect(ids()).toEqual(['kept']);
});

it('says that an app is there when only the list of apps could not be read after it', async () => {
  const { apps, lists, read } = openApps();
  const down = () => Promise.reject(new Error('down'));
  lists.push(down());
  await expect(apps.installApp('tea')).rejects.toThrow('应用已安装，但应用列表暂时无法读取');
  expect(read().installingApps.size).toBe(0);

  // Whoever follows the list has had it just before.
  lists.push(Promise.resolve([own('tea')]), down());
  await apps.refreshMobileApps();
  await apps.installApp('tea');
});
