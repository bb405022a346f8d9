import { describe, expect, it } from 'vitest';
import { fieldsOf, isNumber, type JsonRecord, parseJson } from '../../../lib/json';
import { createManualClock } from '../../../lib/manual-clock';
import { readAppLinkContract } from '../../../shared/app-links/app-link-contract';
import { openWindow } from '../../../tests/page-without-browser';
import type { ExtItem } from '../control-plane/clients/model/mini-app-records';
import type { AppPageData } from '../control-plane/storage/model/app-page-state';
import { buildBootJs } from './build-boot-js';
import { written } from './page-scripts';

const KEY = 'key';
const interactions = [
  {
    action: 'view',
    description: 'Shows a page',
    pages: [{ id: 'b', description: 'The second list' }],
    params: { type: 'object' },
    examples: ['orvo-app://echo/view?page=b'],
  },
];
const about = {
  id: 'echo',
  mobilePages: [
    { id: 'notes', title: 'Notes' },
    { id: 'list', title: 'List' },
    { id: 'item', title: 'Item', kind: 'detail' },
  ],
  mobileCapabilities: [],
  appLinks: readAppLinkContract({ id: 'echo', sysapp: { interactions } }),
} as unknown as ExtItem;
const record = { pluginId: 'echo', name: 'echo', version: '1', contentHash: 'x', installedAt: 0, files: [], pages: [], capabilities: [] };

/** A page in the middle of its life; `place` is where its user left it. */
function openPage({ place = null, isHeard = true }: { place?: Partial<AppPageData> | null; isHeard?: boolean } = {}) {
  const clock = createManualClock();
  let said: JsonRecord[] = [];
  const { run, window } = openWindow(
    'http://page.localhost:1/index.html',
    clock,
    isHeard ? (text) => said.push(fieldsOf(parseJson(text.slice(KEY.length)))) : undefined,
  );
  const theme = { mode: 'dark', vars: { '--orvo-text': '#fff' } } as const;
  const facts = { app: about, record, environment: 'test', theme, online: true, place: place as AppPageData | null, key: KEY };
  run(buildBootJs(facts));
  const answer = (question: JsonRecord, reply: object, document = question['documentId']) => {
    run(`__orvoMobileRespond(${written(question['id'])},${written(JSON.stringify(reply))},${written(document)})`);
  };
  return {
    clock,
    run,
    window,
    answer,
    /** What the page has said since this was last asked. */
    said() {
      const all = said;
      said = [];
      return all;
    },
    /** The fragment's change is told by the browser a moment later. */
    settled: () => clock.advance(1),
    /** What the promise of an expression comes to. */
    outcome: (expression: string) =>
      run(
        `Promise.resolve(${expression}).then(function(v){return JSON.stringify(v)},function(e){return e.code+': '+e.message})`,
      ) as Promise<string>,
  };
}

const questions = (said: readonly JsonRecord[]) => said.filter(({ id }) => isNumber(id));
const reports = (said: readonly JsonRecord[]) =>
  said.flatMap(({ method, params }) => (method === 'pageError' ? [fieldsOf(params)['message']] : []));

describe('the line to the phone', () => {
  it('says everything in order once the phone listens, and takes each answer once, for this load of the page', async () => {
    const { run, said, answer, outcome } = openPage();
    const text = outcome('OrvoMobile.storageGet("a")');
    const damaged = outcome('OrvoMobile.copyText("b")');
    expect(said()).toEqual([]);
    run('__orvoBridgeReady();__orvoBridgeReady()');
    const all = said();
    expect(all.map(({ method }) => method)).toEqual(['pageChange', 'storageGet', 'copyText']);
    const [first = {}, second = {}] = questions(all);
    answer(first, { ok: true, value: 'of another load' }, 'other');
    answer(first, { ok: true, value: '</script>' });
    answer(first, { ok: true, value: 'late' });
    run(`__orvoMobileRespond(${String(second['id'])},"{")`);
    expect([await text, await damaged]).toEqual(['"</script>"', '{"ok":false,"code":"rpc_bad_payload"}']);
  });

  it('asks at most 64 things at once, and waits for each as long as it may take', async () => {
    const { run, clock, said, outcome } = openPage();
    run('var done=[];for(var i=0;i<64;i++)OrvoMobile.copyText(i).then(function(r){done.push(r.code)});');
    expect(await outcome('OrvoMobile.copyText("x")')).toContain('rpc_busy');
    await clock.advance(4000);
    expect(questions(said())).toHaveLength(64);
    await clock.advance(26_000);
    expect(run('done.length+done[0]')).toBe('64rpc_timeout');
    run('OrvoMobile.recordStop().then(function(r){done.push(r.code)})');
    await clock.advance(7_199_999);
    expect(run('done.length')).toBe(64);
  });

  it('names each piece of work that it gives the computer, so that an open end can be asked after', async () => {
    const { clock, outcome } = openPage();
    const sent = outcome('OrvoMobile.callDaemon("agent/send",{text:"hi",pluginId:"other"})');
    const own = outcome('OrvoMobile.callDaemon("session/create",{clientRequestId:"mine"})');
    await clock.advance(30_000);
    expect(parseJson(await sent)).toMatchObject({
      clientRequestId: expect.stringMatching(/^cr_app_.+_1$/) as unknown,
      code: 'rpc_timeout',
      status: 'acceptance_unknown',
      recoverable: true,
    });
    expect(parseJson(await own)).toMatchObject({ clientRequestId: 'mine' });
  });

  it('works without a phone as far as that goes', async () => {
    const { outcome } = openPage({ isHeard: false });
    const all = ['assetUrl("x")', 'assetProbe("x")', 'callCommand("x")', 'pendingIntents()', 'storageCache({key:"k",loader:function(){}})'];
    expect(await Promise.all(all.map((call) => outcome(`OrvoMobile.${call}`)))).toEqual([
      'not_available_on_mobile: not_available_on_mobile',
      '{"ok":false,"cached":false,"size":0}',
      '{"success":false,"error":"not_available_on_mobile"}',
      '[]',
      'not_available_on_mobile: not_available_on_mobile',
    ]);
  });

  it('hands an intent on once, to the document that it is for', () => {
    const { run, said } = openPage();
    run('var got=[];OrvoMobile.onIntent(function(i){got.push(i.type)});__orvoBridgeReady();__orvoIntentGeneration(7)');
    said();
    run('__orvoDeliverIntent({type:"a"},"1",6);__orvoDeliverIntent({type:"b"},"2",7)');
    expect([run('got.join()'), said()]).toEqual(['b', [expect.objectContaining({ method: 'intentAck', params: { ids: ['2'], gen: 7 } })]]);
  });

  it('keeps an intent that nobody has heard for whoever listens late, or only asks', async () => {
    const { run, said, answer, outcome } = openPage();
    run('__orvoIntentGeneration(7);__orvoBridgeReady()');
    said();
    run('__orvoDeliverIntent({type:"a",n:1},"1",7);__orvoDeliverIntent({type:"b"},"2",7)');
    expect(said()).toEqual([]);
    const asked = outcome('OrvoMobile.pendingIntents()');
    await Promise.resolve();
    answer(said()[0] ?? {}, { ok: true, intents: [{ type: 'c' }], ids: ['3'], gen: 7 });
    expect(parseJson(await asked)).toEqual([{ type: 'a', payload: { n: 1 } }, { type: 'b', payload: {} }, { type: 'c' }]);
    expect(said()).toMatchObject([{ method: 'intentAck', params: { ids: ['1', '2', '3'], gen: 7 } }]);

    run('__orvoDeliverIntent({type:"d"},"4",7);var got=[];OrvoMobile.onIntent(function(i){got.push(i.type)})');
    await Promise.resolve();
    expect([run('got.join()'), said()]).toMatchObject(['d', [{ params: { ids: ['4'] } }]]);
  });
});

it('keeps what an app has loaded, loads once for all who ask, and rests after a failure', async () => {
  const { run, clock, said, answer, outcome } = openPage();
  run('__orvoBridgeReady();var runs=0,fails=false;function load(){runs++;if(fails)throw new Error("down");return runs}');
  const saved = new Map<string, string>();
  const serve = async () => {
    for (let turn = 0; turn < 8; turn++) {
      await clock.settle();
      for (const question of questions(said())) {
        const { key, value } = fieldsOf(question['params']) as { readonly key: string; readonly value: string };
        if (question['method'] === 'storageSet') saved.set(key, value);
        answer(question, { ok: true, value: saved.get(key) ?? null });
      }
    }
  };
  const ask = async (key: string, ttlMs: number) => {
    const found = Promise.all([1, 2].map(() => outcome(`OrvoMobile.storageCache({key:"${key}",ttlMs:${ttlMs},loader:load})`)));
    await serve();
    return [...(await found), run('runs')];
  };
  expect(await ask('constructor', 1000)).toEqual(['1', '1', 1]);
  expect(await ask('constructor', 1000)).toEqual(['1', '1', 1]);
  await clock.advance(1000);
  run('fails=true');
  expect(await ask('constructor', 1000)).toEqual(['1', '1', 2]);
  expect(await ask('new', 0)).toEqual(['undefined: down', 'undefined: down', 3]);
  expect(await ask('new', 0)).toEqual(['undefined: down', 'undefined: down', 3]);
  run('fails=false');
  await clock.advance(15_000);
  expect(await ask('constructor', 1000)).toEqual(['4', '4', 4]);
  run('OrvoMobile.online=false');
  await clock.advance(100_000);
  expect(await ask('constructor', 1000)).toEqual(['4', '4', 4]);
});

describe('the way through the pages', () => {
  const wayOf = (said: readonly JsonRecord[]) => said.flatMap(({ method, params }) => (method === 'pageChange' ? [fieldsOf(params)] : []));

  it('goes deeper, back, and out', async () => {
    const { run, said, settled } = openPage();
    run('__orvoBridgeReady();OrvoMobile.goPage("notes")');
    await settled();
    run('OrvoMobile.pushPage("item/a b")');
    await settled();
    expect(wayOf(said()).at(-1)).toMatchObject({ pageId: 'item', path: 'item/a%20b', navigation: { paths: ['notes', 'item/a%20b'] } });
    run('OrvoMobile.pageState({a:1});OrvoMobile.pageState({b:2});__orvoSysBack(5)');
    await settled();
    expect(said().map(({ method, params }) => [method, fieldsOf(params)['requestId'] ?? fieldsOf(params)['path']])).toEqual([
      ['navBack', 5],
      ['pageChange', 'notes'],
    ]);
    run('__orvoSysBack(6);window.__ORVO_HANDLE_BACK__=function(){return true};__orvoSysBack(7)');
    expect(said().map(({ method }) => method)).toEqual(['navExit', 'navBack']);
    expect(run('[location.hash,history.state.__orvo_page.path].join()')).toBe('#/notes,notes');
  });

  it('goes once more where a plain link of the app has led away from', async () => {
    const { run, said, settled } = openPage();
    run('__orvoBridgeReady();OrvoMobile.pushPage("notes/5")');
    await settled();
    run('location.hash="#/notes"');
    await settled();
    run('OrvoMobile.pushPage("5")');
    await settled();
    expect(wayOf(said()).at(-1)).toMatchObject({ path: 'notes/5', navigation: { paths: ['notes', 'notes/5'] } });
  });

  it('refuses places that there are not, and says so', () => {
    const { run, said } = openPage();
    run('__orvoBridgeReady();OrvoMobile.goPage("item");OrvoMobile.pushPage("item");OrvoMobile.pushPage("../x");OrvoMobile.pushPage(7)');
    run('var loop={};loop.loop=loop;OrvoMobile.pageState({old:1});OrvoMobile.pageState(loop);OrvoMobile.pageState({x:"字".repeat(3000)})');
    expect(reports(said())).toEqual([
      'nav_tab: goPage target not a tab page: item',
      'nav_slug: invalid target: item',
      'nav_slug: pushPage bad slug: ../x',
      'nav_slug: pushPage bad slug: 7',
      'nav_state: pageState not serializable',
      'nav_state: pageState over budget 9016B, kept previous',
    ]);
    expect(run('JSON.stringify(OrvoMobile.pageState())')).toBe('{"old":1}');
  });

  it.each<[string, Partial<AppPageData>, string, readonly string[]]>([
    ['a main page', { pageId: 'list', path: 'list' }, '#/list', ['list']],
    ['a detail without its way', { pageId: 'item', path: 'item/7' }, '#/item/7', ['notes', 'item/7']],
    [
      'the whole way',
      { pageId: 'item', path: 'item/7', navigation: { version: 1, paths: ['list', 'item/7'] } },
      '#/item/7',
      ['list', 'item/7'],
    ],
    [
      'a way that ends elsewhere',
      { pageId: 'item', path: 'item/7', navigation: { version: 1, paths: ['list', 'item/8'] } },
      '#/item/7',
      ['notes', 'item/7'],
    ],
    ['a page that is gone', { pageId: 'constructor', path: 'constructor' }, '', ['notes']],
  ])('comes back to %s', async (_, place, hash, paths) => {
    const { run, said, settled } = openPage({ place: { ...place, pageState: { note: 'x' } } });
    await settled();
    run('__orvoBridgeReady()');
    const note = hash === '' ? undefined : 'x';
    const found = [run('location.hash'), wayOf(said()).at(-1)?.['navigation'], run('OrvoMobile.pageState().note')];
    expect(found).toEqual([hash, { version: 1, paths }, note]);
  });
});

it('hands over what was selected in the page, also when that is gone by the time of the pick', async () => {
  const { run, said, answer, outcome } = openPage();
  run(
    '__orvoBridgeReady();var got=[];function menu(k){return OrvoMobile.setSelectionMenu([{key:k,label:"译"}],function(p){got.push(JSON.stringify(p))})}',
  );
  said();
  const told = outcome('menu("old")');
  const [question = {}] = questions(said());
  answer(question, { ok: true });
  await told;
  run('menu("new")');
  const wire = (said: readonly JsonRecord[]) => (fieldsOf(said[0]?.['params'])['items'] as { readonly key: string }[])[0]?.key ?? '';
  const [old, now] = [wire([question]), wire(said())];
  const pick = (key: string) => run(`(function(p){if(p)__orvoSelectionMenuInvoke(p)})(__orvoSelectionMenuCapture(${written(key)}))`);
  run('OrvoMobile.setSelectionContext({text:"named",context:{row:1}})');
  pick(old);
  pick(now);
  run('var text="<b>chosen";document.getSelection=function(){return text};document.dispatchEvent(new Event("selectionchange"));text=""');
  pick(now);
  run('document.dispatchEvent(new Event("touchstart"))');
  pick(now);
  expect(run('got.join(" ")')).toBe('{"key":"new","text":"named","context":{"row":1}} {"key":"new","text":"<b>chosen","context":null}');
  expect(await outcome('OrvoMobile.setSelectionMenu([1,2,3,4,5,6,7])')).toContain('invalid_selection_menu');
});

it('brings links to the handlers of the app; of two views the newest counts', async () => {
  const { run, said, answer, clock } = openPage();
  const delivery = (id: string, more: object = {}) => {
    const link = { id, appId: 'echo', href: `orvo-app://echo/view?page=b&x=${id}`, expiresAt: clock.wall() + 60_000 };
    return { version: 1, packageVersion: '1', packageHash: 'x', ...link, ...more };
  };
  run('__orvoBridgeReady();var got=[];__ORVO_APP_LINK_RUNTIME__.refresh()');
  const serve = async (deliveries: readonly object[]) => {
    for (let turn = 0; turn < 6; turn++) {
      await clock.settle();
      for (const question of questions(said())) {
        const isList = fieldsOf(question['params'])['operation'] === 'pending';
        answer(question, { ok: true, result: isList ? { ok: true, deliveries } : { ok: true, accepted: true } });
      }
    }
  };
  await serve([delivery('one'), delivery('two'), delivery('other', { packageHash: 'newer' }), delivery('late', { expiresAt: 1 })]);
  run('OrvoBridge.registerViews({b:function(p){got.push(p.x)}})');
  await serve([delivery('one')]);
  run('OrvoBridge.openLink("orvo-app://echo/view?page=b&x=own")');
  await serve([]);
  expect(run('got.join()')).toBe('two,own');
  run('OrvoBridge.onIntent("view",function(delivery){got=delivery})');
  const whole = { ...delivery('three', { createdAt: clock.wall() }), action: 'view', params: { page: 'b', x: 'three' } };
  run('__ORVO_APP_LINK_RUNTIME__.refresh()');
  await serve([whole]);
  expect(parseJson(String(run('JSON.stringify(got)')))).toEqual(whole);
  expect(run('__ORVO_APP_LINK_RUNTIME__.results().map(function(r){return r.status}).join()')).toBe('superseded,handled,handled,handled');
});
