/*
 * Runs one world on a manual clock and drives the mini apps of a computer the way phones do. One
 * phone asks while a second one collects live events. A table of calls goes through the routes in
 * order, and its rows build on each other's state. After that the apps are changed directly on the
 * computer, the collected events are compared as one ordered list, and the market service is asked
 * over HTTP who may have an app.
 */
import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { verifyAppShellBundle } from '../../shared/mobile-net-core/app-shell-payload';
import { digestOf } from '../digest';
import { pickUpPhone } from '../hand-phone';
import { createWorld } from '../world';

/**
 * Compares only the named fields, so a row of the table need not spell out the whole reply.
 */
const has = (fields: object): unknown => expect.objectContaining(fields);

it('has mini apps with a market, links, jobs and favourites, and tells phones what becomes of them', async () => {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(6), chores: 0 });
  const [phone, far] = [await pickUpPhone(world, 'pc-studio', 'lan'), await pickUpPhone(world, 'pc-studio')];
  const { apps } = world.computer('pc-studio').engine;
  // Starts the request, advances the clock, and only then awaits the answer. Awaiting first would
  // hang on slow commands and installs, because nothing else moves the manual clock through their
  // 8000 ms.
  const ask = async (call: string, body?: object, wait = 0) => {
    const [method = '', path = ''] = call.split(' ');
    const asked = phone.ask(method, `/agent${path}`, body);
    await clock.advance(wait);
    return (await asked).value;
  };
  const events: Record<string, unknown>[] = [];
  const listener = new AbortController();
  // Left running in the background while the calls below are made. The catch at its end keeps the
  // rejection of an aborted stream from failing the test.
  const live = (async () => {
    for await (const { type, data } of far.events('profile=mobile-sync-v1', listener.signal))
      if (/^(ext|sysapp)\./.test(String(type))) events.push({ type, ...(data as object) });
  })().catch(() => undefined);
  await clock.advance(10);

  const bundle = (await ask('GET /ext/echo/bundle')) as { readonly contentHash: string };
  expect(await verifyAppShellBundle(bundle, digestOf)).toMatchObject({ contentHash: bundle.contentHash });
  // Each row holds a call, its body, the expected answer and the milliseconds to advance. Order
  // matters: the write command lifts the data version from 1 to 2 before the row that reads it. At
  // offset 100 the folder of 130 days has 30 items left and no more pages.
  for (const [call, body, answer, wait] of [
    [
      'GET /ext/list?id=echo',
      undefined,
      { items: [has({ mobileContentHash: bundle.contentHash, mobileRelayCommands: ['status', 'echo'] })] },
    ],
    ['GET /ext/list?id=desk-backup', undefined, { items: [has({ hasMobileUi: false, mobileContentHash: null })] }],
    ['GET /ext/list?id=workbench', undefined, { items: [has({ source: 'local', stage: 'dev' })] }],
    ['POST /ext/echo/run', { command: 'echo', flags: { a: 1 } }, has({ output: { a: 1 } })],
    ['POST /ext/echo/relay-read', { command: 'status' }, has({ output: '回声：一切正常' })],
    ['POST /ext/echo/run', { command: 'slow' }, has({ ok: true }), 8000],
    ['POST /ext/echo/run', { command: 'write' }, has({ ok: true })],
    ['GET /ext/echo/data-version', undefined, { ok: true, v: 2 }],
    ['GET /ext/tea-timer/icon', undefined, has({ contentType: 'image/png' })],
    ['GET /ext/stubborn/icon', undefined, has({ error: 'icon_not_found' })],
    ['POST /ext/market/install', { id: 'word-garden' }, has({ ok: true, version: '1.2.0' }), 8000],
    [
      'GET /ext/market/source/echo',
      undefined,
      has({ kind: 'directory', items: [has({ name: 'README.md' }), has({ directory: true }), has({})] }),
    ],
    ['GET /ext/market/source/echo?path=data/days&offset=100', undefined, has({ hasMore: false, items: has({ length: 30 }) })],
    ['GET /ext/market/source/echo?path=data/history.log', undefined, has({ kind: 'file', truncated: true })],
    ['POST /ext/market/echo/rate', { score: 0 }, { ok: false, error: '请先选择评分' }],
    ['POST /ext/market/favorites', { expectedUserId: '1' }, has({ ok: false })],
    ['POST /ext/market/favorites', { expectedUserId: '204811', commands: [{}] }, { ok: false, error: '收藏操作序号无效' }],
    ['POST /sysapp/friends/invite', { pluginId: 'echo', card: {} }, { ok: false, need_picker: true }],
    ['POST /sysapp/friends/invite', { pluginId: 'echo', card: { name: '茶' }, to: '204977' }, has({ ok: true })],
    ['POST /sysapp/open', { path: '/tmp/stock.csv' }, { ok: true, targetAppId: 'lantern-stock' }],
    ['POST /sysapp/session/create', {}, has({ ok: true })],
    ['POST /sysapp/agent/send', { pluginId: 'echo', text: 'hello' }, has({ ok: true }), 60_000],
  ] as const)
    expect({ call, answer: await ask(call, body, wait) }).toEqual({ call, answer });

  apps.publish('echo');
  apps.remove('echo');
  // Filled only now, since the table has already installed word-garden with room to spare. The
  // refused install of echo must leave no ext.installed in the events.
  apps.disk.isFull = true;
  expect(await ask('POST /ext/market/install', { id: 'echo' }, 8000)).toEqual({ ok: false, error: '磁盘空间不足' });
  // The abort has to come before the await, as it is what ends the listening loop.
  listener.abort();
  await live;
  // Checks order as well as content: the last two come from publish and remove above, and calls
  // that merely read leave no trace.
  expect(events.map(({ type, pluginId }) => `${String(type)} ${String(pluginId)}`)).toEqual([
    'ext.data.changed echo',
    'ext.installed word-garden',
    'ext.intent.received lantern-stock',
    'ext.ui.focus lantern-stock',
    'sysapp.agent.reply.completed echo',
    'ext.code.changed echo',
    'ext.uninstalled echo',
  ]);

  // Goes to the market's own address instead of through a computer. Echo is therefore still listed
  // there, although it was just removed from the computer.
  const access = async (id: string) => {
    const reply = await world.http.request({ method: 'GET', url: `${world.settings.marketBaseUrl}/api/apps/${id}/access?stage=release` });
    return (JSON.parse(await reply.text()) as { readonly data: object }).data;
  };
  expect(await access('echo')).toMatchObject({ allowed: true, visibility: 'public', listed: true });
  expect(await access('family-budget')).toMatchObject({ allowed: false, visibility: 'private' });
  expect(await access('unheard-of')).toMatchObject({ listed: false, source: 'not_listed' });
});
