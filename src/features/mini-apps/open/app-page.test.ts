import { expect, it } from 'vitest';
import { openCore } from '../../../../tests/core';
import type { createMemorySites } from '../../../platform/sites/memory';
import type { ExtItem } from '../../control-plane/clients/model/mini-app-records';
import { createAppMail } from '../app-mail';
import { type AppPage, createAppPage } from './app-page';

const about = { id: 'echo', mobilePages: [{ id: 'a', title: 'A' }], mobileCapabilities: [] } as unknown as ExtItem;
const record = { pluginId: 'echo', name: 'echo', version: '1', contentHash: 'x', installedAt: 0, files: [], pages: [], capabilities: [] };

/** What a script is about: the events and functions that it names. */
const namesIn = (script: string) =>
  Array.from(
    script.matchAll(/"(orvo\.[a-z.]+)"|window\.(__orvo(?!Post)[A-Z]\w+|__ORVO_APP_LINK\w+)\(/g),
    ([, event, call]) => event ?? call,
  );

async function open() {
  const seen = { isInFront: true, isSettled: true, isLeft: false };
  const calls: string[] = [];
  let scripts: string[] = [];
  let page: AppPage | undefined;
  let mail: ReturnType<typeof createAppMail> | undefined;
  const { core, clock } = openCore({
    build(given) {
      mail = createAppMail(given, { later: { openApps: { mailCame: () => page?.deliver() } } } as never);
      page = createAppPage(given, { appMail: mail } as never, {
        id: 'echo',
        owner: 'me',
        theme: () => ({ mode: 'light', vars: { '--orvo-text': '#000' } }),
        isInFront: () => seen.isInFront,
        isSettled: () => seen.isSettled,
        onCall: ({ method }) => calls.push(method),
        readFile: () => Promise.resolve(null),
        onDocument: () => undefined,
        onTouch: () => undefined,
        onPlace: () => undefined,
        onExit: () => (seen.isLeft = true),
      });
    },
  });
  if (page === undefined || mail === undefined) throw new Error('not built');
  const { attach, hear } = page;
  await core.deps.storage.saveAppPageState('echo', 'a', { path: 'a/7', pageState: { note: '</script>' } }, 'me');
  await page.ready();
  attach({ run: (script) => scripts.push(script) });
  const origin = await page.open({ record, directory: `${core.deps.platform.files.documentDirectory}apps/` }, () => about);
  const sites = core.deps.platform.sites as ReturnType<typeof createMemorySites>;
  return {
    page,
    mail,
    seen,
    calls,
    clock,
    /** What the page was told since this was last asked. */
    told() {
      const names = scripts.flatMap(namesIn);
      scripts = [];
      return names;
    },
    /** Asks for `boot.js`; answers how this document speaks, and what it was given. */
    async load() {
      const boot = (await sites.fetch(`${origin}/boot.js`)) ?? '';
      const key = /\}\)\("(\w+)"\);/.exec(boot)?.[1] ?? '';
      const number = Number(/__orvoDocument=(\d+)/.exec(boot)?.[1]);
      const say = (method: string, params: object = {}) => {
        hear(key + JSON.stringify({ __orvoMobile: true, method, params }));
      };
      const loaded = () => {
        hear(`${key}loaded`);
      };
      return { boot, number, say, loaded, run: () => undefined };
    },
  };
}

const speaks = ['orvo.connectivity.changed', '__orvoIntentGeneration', '__orvoBridgeReady'];
const keyboard = ['orvo.keyboard.changed', '__orvoKeyboard'];

it('tells a page that has loaded where it is, then what waited, in this order', async () => {
  const { page, mail, seen, load, told } = await open();
  const first = await load();
  expect(first.boot).toContain('window.__ORVO_INITIAL_HASH__="a/7"');
  expect(first.boot).toContain('"mode":"light"');
  expect(first.boot).not.toContain('</script>');
  seen.isInFront = false;
  for (const type of ['ext.data.changed', 'ext.data.changed', 'ext.ui.focus']) page.hearEvent(type, { pluginId: 'echo' });
  page.hearEvent('ext.data.changed', { pluginId: 'other' });
  mail.stashIntent('echo', { type: 'greeting' });
  expect(told()).toEqual([]);
  seen.isInFront = true;
  first.loaded();
  expect(told()).toEqual([...speaks, 'orvo.ext.event', ...keyboard, '__orvoDeliverIntent', 'orvo.intent']);
});

it('hands mail to one document at a time, in front, once it is known to be the right one', async () => {
  const { page, mail, seen, load, told, clock } = await open();
  seen.isSettled = false;
  const first = await load();
  first.loaded();
  mail.stashIntent('echo', { type: 'greeting' });
  const asked = page.takeMail(first);
  await clock.advance(4000);
  expect(told()).not.toContain('__orvoDeliverIntent');
  seen.isSettled = true;
  page.deliver();
  expect([(await asked).map(({ intent }) => intent.type), told()]).toEqual([['greeting'], []]);

  // It was taken without a word: the next document gets the same, and says so.
  const second = await load();
  second.loaded();
  expect(told()).toContain('__orvoDeliverIntent');
  seen.isInFront = false;
  mail.releaseIntentDeliveries('echo', second.number);
  const [letter] = mail.takeIntentDeliveries('echo', 99);
  mail.acknowledgeIntents('echo', [letter?.id], 98);
  mail.releaseIntentDeliveries('echo', 99);
  expect(mail.takeIntentDeliveries('echo', 100)).toEqual([letter]);
  mail.acknowledgeIntents('echo', [letter?.id], 100);
  mail.releaseIntentDeliveries('echo', 100);
  expect(mail.takeIntentDeliveries('echo', 101)).toEqual([]);
});

it('hears nobody but the present document, which is never a frame within the page', async () => {
  const { calls, load, page } = await open();
  const first = await load();
  // It shows another page of its package from the start, and that one is there sooner.
  await load();
  first.loaded();
  first.say('copyText');
  const second = await load();
  second.loaded();
  for (const speaker of [first, { say: (method: string) => page.hear(JSON.stringify({ __orvoMobile: true, method })) }])
    speaker.say('openURL');
  second.say('callDaemon');
  expect(calls).toEqual(['copyText', 'callDaemon']);
});

it('knows a page that hangs while it loads from one that only takes long', async () => {
  const { load, page } = await open();
  const { say } = await load();
  expect([page.goBack(), page.isStuck()]).toEqual([false, true]);
  say('');
  expect(page.isStuck()).toBe(false);
});

it('holds nobody who wants to go back, whatever the page answers', async () => {
  const { seen, load, page, told, clock } = await open();
  const { loaded, say } = await load();
  loaded();
  told();
  let request = 0;
  const press = () => {
    page.goBack();
    request++;
  };
  press();
  expect([page.goBack(), told()]).toEqual([true, ['__orvoSysBack']]);
  say('navBack', { requestId: request });
  await clock.advance(2000);
  expect(seen.isLeft).toBe(false);

  // Another request's answer is none.
  press();
  say('navExit', { requestId: 7 });
  await clock.advance(399);
  expect(seen.isLeft).toBe(false);
  await clock.advance(1);
  expect([seen.isLeft, page.isStuck()]).toEqual([true, true]);
  say('');
  expect(page.isStuck()).toBe(false);

  seen.isLeft = false;
  for (const left of [false, false, false, true]) {
    press();
    say('navBack', { requestId: request });
    await clock.advance(300);
    expect(seen.isLeft).toBe(left);
  }
});
