import { setTimeout as pause } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { loadPage } from '../../../../tests/page-without-browser';
import { connectedPhone, startPhone } from '../../../../tests/whole-phone';
import { createStorageProcess } from '../../../platform/storage-faults';

it('reads again what could not be read when the app was opened', async () => {
  const { phone: before, world, clock, kept } = await connectedPhone();
  before.host.dispose();
  let isBroken = false;
  const process = createStorageProcess(({ kind }) => (isBroken && kind === 'read' ? 'fail' : undefined));
  const phone = startPhone(world, clock, kept, process);
  await clock.advance(3000);
  const shown = () => {
    phone.deps.appViews.getState().open('echo');
    return expect.poll(async () => {
      await clock.advance(100);
      const { failure, origin } = phone.state().openAppOf('echo')?.facts.getState() ?? {};
      return failure?.message ?? typeof origin;
    });
  };
  isBroken = true;
  await shown().toBe('storage_failed');
  isBroken = false;
  phone.deps.appViews.getState().close();
  await shown().toBe('string');
  phone.host.dispose();
});

it('takes an app as soon as that works while its user looks on, but not one that is refused', async () => {
  const { phone, world, clock } = await connectedPhone();
  const shown = (id: string) =>
    expect.poll(async () => {
      await clock.advance(100);
      const { failure, origin } = phone.state().openAppOf(id)?.facts.getState() ?? {};
      return failure?.text ?? typeof origin;
    });
  const { open } = phone.deps.appViews.getState();
  const heal = world.faults.add({ path: '/bundle', answer: { status: 503 } });
  open('echo');
  await shown('echo').toContain('503');
  heal();
  await shown('echo').toBe('string');

  const damaged = { sha256: '0'.repeat(64), contentHash: '0'.repeat(64), zipBase64: 'AAAA', files: [], version: '1' };
  world.faults.add({ path: '/bundle', answer: { status: 200, body: JSON.stringify(damaged) } });
  open('links');
  await shown('links').toContain('不完整');
  world.log.clear();
  await clock.advance(60_000);
  expect(world.log.find({ path: '/bundle' })).toEqual([]);
  phone.host.dispose();
});

it('knows a private app without a network, also if the market said so while it was still on its way to the phone', async () => {
  const { phone, world, clock } = await connectedPhone();
  const appViews = phone.deps.appViews.getState;
  const access = () => phone.state().openAppOf('echo')?.facts.getState().access.status;
  const data = { allowed: true, visibility: 'private', listed: true };
  world.faults.add({ door: 'market', answer: { status: 200, body: JSON.stringify({ ok: true, data }) } });
  world.faults.add({ path: '/bundle', delayMs: 2000 });
  appViews().open('echo');
  await clock.advance(5000);
  expect(access()).toBe('allowed');
  world.faults.add({ door: 'market', lose: 'request' });
  appViews().close();
  appViews().open('echo');
  await clock.advance(6000);
  expect(access()).toBe('refused');
  phone.host.dispose();
});

it('does nothing for its user while its page is still covered', async () => {
  const { phone, world, clock } = await connectedPhone();
  const appViews = phone.deps.appViews.getState;
  const settle = async (ms: number) => {
    for (let waited = 0; waited < ms; waited += 100) {
      await pause(1);
      await clock.advance(100);
    }
  };
  appViews().open('echo');
  await settle(3000);
  appViews().close();
  world.faults.add({ door: 'market', delayMs: 3000 });
  appViews().open('echo');
  const app = phone.state().openAppOf('echo');
  const address = `${app?.facts.getState().origin}/index.html`;
  const page = await loadPage({ address, fetch: phone.sites.fetch, post: (text) => app?.hear(text), clock });
  app?.attach({ run: (script) => void page.run(script) });
  page.finish();
  const copy = async () => {
    page.run("OrvoMobile.copyText('mine').then((reply) => { window.copied = reply.ok })");
    await settle(500);
    return [app?.facts.getState().access.status, page.run('window.copied')];
  };
  expect(await copy()).toEqual(['asking', false]);
  await settle(4000);
  expect(await copy()).toEqual(['allowed', true]);
  phone.host.dispose();
});

it('opens what lies on the phone as it was while the computer sleeps, with all that its page may do, and one of its own without asking', async () => {
  const { phone: before, world, clock, kept, computer } = await connectedPhone();
  await before.finish(before.state().refreshMobileApps());
  for (const id of ['echo', 'workbench']) {
    before.deps.appViews.getState().open(id);
    await clock.advance(5000);
  }
  before.host.dispose();
  computer.power.turn(false);
  const phone = startPhone(world, clock, kept);
  await clock.advance(9000);
  const found = async (id: string) => {
    phone.deps.appViews.getState().open(id);
    await clock.advance(6000);
    const { about, access } = phone.state().openAppOf(id)?.facts.getState() ?? {};
    return [access?.status, about?.mobileCapabilities.includes('storage'), about?.mobilePages.length];
  };
  expect([await found('echo'), await found('workbench')]).toEqual([
    ['allowed', true, 3],
    ['allowed', false, 0],
  ]);
  phone.host.dispose();
});
