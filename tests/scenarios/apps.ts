import { deepEqual, equal, ok } from 'node:assert/strict';
import type { OpenApp } from '../../src/features/mini-apps/open/open-app';
import { loadPage } from '../page-without-browser';
import { connectedPhone, startPhone, type WholePhone } from '../whole-phone';
import { playAsleep } from './apps/asleep';
import { playPages, untilShown } from './apps/pages';
import type { Scenario } from './scenario';

export const scenario: Scenario = {
  about: 'mini apps: taken to the phone, opened without a network, brought up to date while they run, refused, and gone',
  async run({ say }) {
    const { phone, world, clock, kept, computer } = await connectedPhone();
    const { apps } = computer.engine;
    const pool = () => phone.deps.appViews.getState();
    const appOn = (on: WholePhone, id: string): OpenApp => {
      const app = on.state().openAppOf(id);
      if (app === undefined) throw new Error(`${id} does not run.`);
      return app;
    };
    const openOn = async (on: WholePhone, id: string) => {
      on.deps.appViews.getState().open(id);
      const app = appOn(on, id);
      await untilShown(app, clock);
      return app;
    };
    const listen =
      'heard = []; OrvoMobile.onIntent(({ type }) => heard.push(type)); addEventListener("orvo.connectivity.changed", (e) => heard.push(e.detail.online))';
    const showPage = async (app: OpenApp) => {
      const address = `${app.facts.getState().origin ?? ''}/index.html`;
      const page = await loadPage({ address, fetch: phone.sites.fetch, post: app.hear, clock });
      app.attach({ run: (script) => void page.run(script) });
      page.run(listen);
      page.finish();
      return page;
    };
    const shownBy = (app: OpenApp) => [app.facts.getState().access.status, app.facts.getState().origin !== null];

    const echo = await openOn(phone, 'echo');
    const page = await showPage(echo);
    await clock.advance(1000);
    deepEqual(shownBy(echo), ['allowed', true]);
    deepEqual(page.run('[OrvoMobile.pluginId, OrvoMobile.pages().length, OrvoMobile.online].join()'), 'echo,3,true');
    say(`a tap brings the app from the computer; its page runs and knows who it is`);

    const [first] = [echo.facts.getState().origin];
    for (const id of ['links', 'stubborn']) await openOn(phone, id);
    equal((await openOn(phone, 'echo')).facts.getState().origin, first);
    for (const id of ['lantern-stock', 'tea-timer', 'links']) await openOn(phone, id);
    deepEqual(pool().order, ['links', 'tea-timer', 'lantern-stock']);
    equal(await phone.sites.fetch(`${first ?? ''}/index.html`), null);
    say('three apps run side by side; a fourth ends the one that was left longest ago, and its address leads nowhere');

    const again = await openOn(phone, 'echo');
    await clock.advance(1000);
    const old = again.facts.getState().origin;
    pool().close();
    apps.publish('echo');
    apps.tell('ext.intent.received', 'echo', { intent: 'greeting' });
    await clock.advance(1000);
    equal(again.facts.getState().origin, old);
    await openOn(phone, 'echo');
    await clock.advance(2000);
    ok(again.facts.getState().origin !== old, 'another site');
    ok((await phone.sites.fetch(`${again.facts.getState().origin ?? ''}/index.html`))?.includes('1.2.1'));
    say('a new version that was published while the app was left is there when the user returns');

    const live = await showPage(again);
    const heard = () => String(live.run('heard.splice(0).join()'));
    await clock.advance(1000);
    deepEqual([heard(), again.facts.getState().lacksRoad], ['true,greeting', false]);
    apps.tell('ext.intent.received', 'echo', { intent: 'again' });
    await clock.advance(1000);
    equal(heard(), 'again');
    const leaveHome = world.faults.add({ door: 'lan', lose: 'request' });
    computer.terrain.isDead = true;
    phone.networkInfo.set({ type: 'cellular', connected: true });
    await clock.advance(30_000);
    equal(phone.state().transportMode, 'tunnel');
    const ask = async (command: string) => {
      live.run(`OrvoMobile.callCommand('${command}', {}).then((reply) => heard.push(JSON.stringify(reply)))`);
      await clock.advance(20_000);
      return heard();
    };
    deepEqual([heard(), again.facts.getState().lacksRoad], ['false', true]);
    ok((await ask('status')).includes('一切正常'), 'what only reads passes through the cloud');
    ok((await ask('write')).includes('应用连接尚未就绪'), 'what does more does not');
    leaveHome();
    computer.terrain.isDead = false;
    phone.networkInfo.set({ type: 'wifi', connected: true });
    await clock.advance(30_000);
    deepEqual([heard(), again.facts.getState().lacksRoad], ['true', false]);
    say('on the way out of the house the page is told so, what only reads goes on; at home everything is there again by itself');

    phone.networkInfo.set({ type: 'none', connected: false });
    await clock.advance(1000);
    apps.tell('ext.ui.focus', 'tea-timer');
    await clock.advance(61_000);
    phone.networkInfo.set({ type: 'wifi', connected: true });
    await clock.advance(20_000);
    equal(pool().activeId, 'echo');
    apps.tell('ext.ui.focus', 'tea-timer');
    await clock.advance(1000);
    equal(pool().activeId, 'tea-timer');
    await openOn(phone, 'echo');
    apps.remove('echo');
    await clock.advance(2000);
    deepEqual([again.facts.getState().isGone, again.facts.getState().origin], [true, null]);
    apps.add('echo');
    await clock.advance(2000);
    deepEqual(shownBy(again), ['allowed', true]);
    say('the computer brings an app to the front, but not a minute late; one that it no longer has ends, and comes back with it');

    const hall = await openOn(phone, 'family-budget');
    await clock.advance(1000);
    deepEqual(hall.facts.getState().access, { status: 'allowed', visibility: 'private' });
    world.faults.add({ path: '/api/apps/', lose: 'request' });
    phone.host.dispose();
    const offline = startPhone({ ...world, http: { request: () => Promise.reject(new TypeError('no network')) } }, clock, kept);
    await clock.advance(3000);
    const left = await openOn(offline, 'echo');
    await clock.advance(6000);
    deepEqual(shownBy(left), ['allowed', true]);
    const refused = await openOn(offline, 'family-budget');
    await clock.advance(6000);
    deepEqual(refused.facts.getState().access, { status: 'refused', why: '无法确认应用权限，请联网后重试' });
    equal((await openOn(offline, 'tea-timer')).facts.getState().origin !== null, true);
    say('without a network the apps on the phone open after a restart, too; a private one says why it does not');
    offline.host.dispose();
    await playAsleep(say);
    await playPages(say);
  },
};
