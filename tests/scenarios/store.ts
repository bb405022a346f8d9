/*
 * Follows a phone's list of apps through installing, leaving home, a restart, the return and a
 * change of account. The parts build on each other: favourites marked on the road are carried by
 * `kept` into a second phone, which later brings them to the computer. Faults and terrain decide
 * which road is open, and the manual clock gives the phone time to notice. `computerApps` holds
 * what the computer has, while `apps` also holds what the market offers, and the checks compare
 * both.
 */
import { deepEqual, equal, match, ok } from 'node:assert/strict';
import { connectedPhone, startPhone } from '../whole-phone';
import type { Scenario } from './scenario';

export const scenario: Scenario = {
  about: 'apps are found: listed without a road for the market, installed, marked away from home, and gone with their computer',
  async run({ say }) {
    const home = await connectedPhone();
    const { phone, world, clock, computer, kept } = home;
    const { apps } = computer.engine;
    // Asked anew each time, since a state kept in a variable would not show later changes.
    const state = () => phone.state();
    const ids = () => state().computerApps?.map(({ id }) => id) ?? [];
    const row = (id: string) => state().apps.find((app) => app.id === id);

    // Time to get off the tunnel, which the market needs: further down, the same store refuses
    // without a direct line.
    await clock.advance(20_000);
    equal(state().transportMode === 'tunnel', false);
    await phone.finish(state().refreshMobileApps());
    deepEqual([row('tea-timer')?.installed, row('word-garden')?.installed], [true, false]);
    ok(!ids().includes('word-garden'));
    say('the list holds what the computer has, and what its market offers besides');

    const installing = state().installApp('word-garden');
    await clock.advance(6000);
    // Looked at after six of the eight seconds, while the app still has to be marked as being
    // installed.
    ok(state().installingApps.has('word-garden'));
    equal((await phone.finish(installing))?.status, 'fulfilled');
    deepEqual([row('word-garden')?.installed, state().installingApps.size], [true, 0]);
    apps.disk.isFull = true;
    const refused = await phone.finish(state().installApp('sea-charts'));
    match(String(refused?.status === 'rejected' && refused.reason), /磁盘空间不足/);
    apps.disk.isFull = false;
    // The request arrives and only its answer is lost, so the computer installs the app. The phone
    // has to find that out instead of reporting a failure.
    world.faults.add({ path: '/market/install', lose: 'reply', times: 1 });
    equal((await phone.finish(state().installApp('film-shelf')))?.status, 'fulfilled');
    ok(row('film-shelf')?.installed);
    say('an app is installed in 8 seconds, also when the answer is lost, and a full disk says so');

    // Three changes close the direct roads: requests on the local network are lost, the peer line
    // is dead, and the phone reports a mobile network. What remains is the tunnel.
    const leaveHome = world.faults.add({ door: 'lan', lose: 'request' });
    computer.terrain.isDead = true;
    phone.networkInfo.set({ type: 'cellular', connected: true });
    await clock.advance(30_000);
    equal(state().transportMode, 'tunnel');
    const asked = clock.monotonic();
    await phone.finish(state().refreshAppsNow());
    // Measured on the manual clock, so the limit concerns the app's own waiting and not the speed
    // of the machine.
    ok(clock.monotonic() - asked < 2000, 'nobody waits for the market');
    const search = await phone.finish(state().readComputer((calls) => calls.marketDiscover()));
    match(String(search?.status === 'rejected' && search.reason), /直连尚未就绪/);
    say('through the cloud the apps are there at once, and the store says at once what it needs');

    // Started together, without waiting for the first: the second must not overwrite the list with
    // one that lacks `echo`.
    await Promise.all([phone.finish(state().setMobileFavorite('echo', true)), phone.finish(state().setMobileFavorite('links', true))]);
    const marked = ['tea-timer', 'echo', 'links'];
    deepEqual(state().favorites?.ids, marked);
    await clock.advance(10_000);
    // The marks stay although they could not be delivered; `failure` holds the reason as a text.
    deepEqual([state().favorites?.ids, typeof state().favorites?.failure], [marked, 'string']);
    // Moving changes `layout` and leaves `ids` in the order of marking: `links` was marked last
    // and still gets place 0.
    await phone.finish(state().moveFavorite('links', 0));
    phone.host.dispose();
    // A new host on the same kept data, while the local network and the peer line are still
    // closed. The favourites and apps checked next therefore come from what the first phone saved.
    const later = startPhone(world, clock, kept);
    later.networkInfo.set({ type: 'cellular', connected: true });
    await clock.advance(100);
    deepEqual([later.state().favorites?.ids, later.state().favorites?.layout], [marked, { links: 0, echo: 1, 'tea-timer': 2 }]);
    ok(later.state().computerApps?.some(({ id }) => id === 'echo'));
    say('two apps marked one right after the other stay marked, also when the process ends, each at its place');

    leaveHome();
    computer.terrain.isDead = false;
    later.networkInfo.set({ type: 'wifi', connected: true });
    await clock.advance(30_000);
    // The computer now has the same order, and a `failure` of null shows that nothing is left to
    // deliver.
    deepEqual([apps.favorites().order, later.state().favorites?.failure], [marked, null]);
    apps.mark('word-garden', true);
    await later.finish(later.state().refreshMobileFavorites());
    deepEqual(later.state().favorites?.ids, [...marked, 'word-garden']);
    say('above ground the computer has both, in this order, each once, and the phone what the computer has marked');

    // The menu is opened before the app is removed, as an open menu is what must not outlive its
    // app.
    await later.finish(later.state().showAppMenu({ id: 'echo' }));
    apps.remove('echo');
    await clock.advance(1000);
    await later.finish(later.state().refreshMobileApps());
    deepEqual([later.state().computerApps?.some(({ id }) => id === 'echo'), later.state().appMenu], [false, null]);
    say('an app that the computer removes goes from the list and from its menu');

    await later.finish(later.state().showAppMenu({ id: 'links' }));
    const seen: unknown[] = [];
    later.host.store.subscribe(({ accountUser, computerApps, favorites, appMenu, appIcons }) => {
      // States in which the first user is still signed in are skipped. Each one after that is
      // recorded as counts of apps, favourites and icons, plus the menu.
      if (accountUser?.name !== '林晓禾')
        seen.push([computerApps?.length ?? 0, favorites?.ids.length ?? 0, appMenu, Object.keys(appIcons).length]);
    });
    // Started before the logout and finished after it, so late answers of the first account get
    // their chance to reach the state of nobody. They may fail, hence `allSettled`.
    const late = Promise.allSettled([
      later.state().refreshAppsNow(),
      later.state().refreshMobileFavorites(),
      later.state().setMobileFavorite('workbench', true),
    ]);
    // No time passes, but the three calls get under way before the logout begins.
    await clock.advance(0);
    await later.finish(later.state().logoutAccount());
    await later.finish(late);
    // The check on the length matters: `every` is true for an empty list and would prove nothing.
    ok(seen.length > 0 && seen.every((one) => JSON.stringify(one) === '[0,0,null,0]'), JSON.stringify(seen));
    await later.finish(later.state().loginToAccount('13800138002', 'Orvo2027'));
    await clock.advance(5000);
    // `computerApps` is null and not an empty list: for the second account, no computer has been
    // asked yet.
    deepEqual([later.state().computerApps, later.state().favorites?.ids, later.state().appMenu], [null, [], null]);
    say('whoever signs in next sees no app, no favourite and no menu of the one before, not for one frame');
    later.host.dispose();
  },
};
