// A mini app is there on the train: what it has saved, what it may do, and what is being written in it.
import { deepEqual, equal, match, ok } from 'node:assert/strict';
import { connectedPhone, startPhone, type WholePhone } from '../../whole-phone';
import { showApp } from './pages';

export async function playAsleep(say: (line: string) => void): Promise<void> {
  const { phone: first, world, clock, kept, computer } = await connectedPhone();
  const { apps, power } = { apps: computer.engine.apps, power: computer.power };
  const open = async (phone: WholePhone) => {
    const echo = await showApp(phone, clock, 'echo');
    return {
      ...echo,
      origin: () => echo.app.facts.getState().origin,
      async ask(button: string) {
        echo.run('document.getElementById("reply").textContent = ""');
        echo.press(button);
        await clock.advance(100);
        return String(echo.run('document.getElementById("reply").textContent'));
      },
    };
  };
  const restart = (phone: WholePhone) => {
    phone.host.dispose();
    return startPhone(world, clock, kept);
  };
  await first.finish(first.state().refreshMobileApps());
  match(await (await open(first)).ask('存'), /"ok": true/);
  await showApp(first, clock, 'workbench');

  power.turn(false);
  const asleep = restart(first);
  await clock.advance(1000);
  const offline = await open(asleep);
  match(await offline.ask('取'), /2027-01/);
  match(await offline.ask('删'), /"ok": true/);
  equal(offline.run('OrvoMobile.pages().length'), 3);
  deepEqual((await showApp(asleep, clock, 'workbench')).app.facts.getState().access, { status: 'allowed', visibility: 'public' });
  say('with the computer asleep from the start an app has what it saved, and saves more; one that the user wrote opens, too');

  power.turn(true);
  const slow = restart(asleep);
  apps.publish('echo');
  const stopWaiting = world.faults.add({ path: '/agent/ext', delayMs: 2000 });
  await clock.advance(100);
  const early = await open(slow);
  match(await early.ask('存'), /"ok": true/);
  const before = early.origin();
  early.run('document.body.dispatchEvent(new Event("pointerdown", { bubbles: true }))');
  await clock.advance(20_000);
  equal(early.origin(), before);
  stopWaiting();
  slow.deps.appViews.getState().close();
  slow.deps.appViews.getState().open('echo');
  await clock.advance(1000);
  ok((await slow.sites.fetch(`${early.origin() ?? ''}/index.html`))?.includes('1.2.1'), 'the new version');
  match(await (await open(slow)).ask('取'), /2027-01/);
  say('a computer that takes its time changes nothing under the fingers: its new version is there when the user comes back');
  slow.host.dispose();
}
