// Small web apps on the computer, and the market where more of them are.
import { strToU8, zipSync } from 'fflate';
import { digestOf } from '../digest';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { EngineEvent } from './event-log';

/**
 * One app on the shelf. Its colour and name go into the page, its colour and sign into the icon.
 */
interface MiniApp {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly colour: string;
  readonly sign: string;
  readonly tags: readonly string[];
  readonly downloads: number;
  /**
   * Markup for the body, put into `frame` as it stands. Quotes inside an attribute therefore have
   * to be written as entities, as the tea timer does.
   */
  readonly page: string;
}

/**
 * The script stands before the heading and the body, so it has run when the app's own markup is
 * parsed.
 */
const frame = (title: string, colour: string, body: string) =>
  `<!doctype html><html lang="zh-CN"><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1"><title>${title}</title>` +
  `<style>:root{color-scheme:light dark}body{font:17px/1.6 system-ui;margin:0;padding:24px;max-width:560px}h1{color:${colour};font-size:26px}button{font:inherit;min-height:48px;padding:0 24px;border:0;border-radius:24px;background:${colour};color:#fff}</style>` +
  `<script src="boot.js"></script><h1>${title}</h1>${body}</html>`;

/**
 * The order counts: `discover` features the first two and shows the whole shelf backwards as
 * fresh.
 */
const shelf: readonly MiniApp[] = [
  {
    id: 'lantern-stock',
    name: '灯笼库存',
    description: '看看每款灯笼还剩几盏',
    colour: '#c8502f',
    sign: '灯',
    tags: ['工具', '小店'],
    downloads: 312,
    page: '<p>荷塘：<b>18</b> 盏<br>竹影：<b>7</b> 盏<br>月兔：<b>0</b> 盏，周四补货</p>',
  },
  {
    id: 'tea-timer',
    name: '泡茶计时',
    description: '每种茶都刚刚好',
    colour: '#3f7d4e',
    sign: '茶',
    tags: ['生活'],
    downloads: 5240,
    page: '<p id="t">绿茶 · 2 分钟</p><button onclick="let s=120;const i=window.setInterval(()=>{t.textContent=--s+&quot; 秒&quot;;if(!s)clearInterval(i)},1000)">开始</button>',
  },
  {
    id: 'word-garden',
    name: 'Word Garden',
    description: 'One new word a day, in a sentence worth keeping',
    colour: '#5a55b5',
    sign: 'W',
    tags: ['learning'],
    downloads: 980,
    page: '<p><b>petrichor</b><br>The smell of rain on dry ground.</p>',
  },
];

interface MiniAppsOptions {
  readonly emit: (event: EngineEvent) => void;
}

/**
 * Installed apps and ratings are kept in memory here; the shelf itself never changes. Each answer
 * about an app is put together from these when it is asked for.
 */
export function createMiniApps({ emit }: MiniAppsOptions) {
  const installed = new Set(['lantern-stock', 'tea-timer']);
  const ratings = new Map<string, { readonly score: number; readonly comment: string }[]>([
    ['tea-timer', [{ score: 5, comment: '终于不会泡过头了' }]],
  ]);
  // Built once for the whole shelf, installed or not, so that every reply names the same bytes and
  // the same hash.
  const packages = new Map(
    shelf.map(({ id, name, colour, page }) => {
      // A zip stores the time of each file. With a fixed one, equal pages give equal bytes; the
      // current time would change the hash at each start.
      const bytes = zipSync({ 'index.html': strToU8(frame(name, colour, page)) }, { mtime: new Date(2026, 0, 1) });
      // Taken over the zip itself, before base64. The list of installed apps gives the same value
      // as `mobileContentHash`, so a client can compare it with the bundle.
      const sha256 = digestOf(bytes);
      const zipBase64 = Buffer.from(bytes).toString('base64');
      return [id, { sha256, zipBase64, files: ['index.html'], version: '1.2.0', contentHash: sha256 }] as const;
    }),
  );
  // Throws the 404 reply itself, so handlers can use the result without a check. It looks at the
  // route's `id` only.
  const find = ({ params }: Call): MiniApp => {
    const app = shelf.find(({ id }) => id === params['id']);
    if (app === undefined) throw new Refusal(json({ ok: false, error: '未找到该应用' }, 404));
    return app;
  };
  // The version here is the one in the package and in the market's answers; they have to be
  // changed together.
  const listed = ({ id, name, description }: MiniApp) => ({
    id,
    manifest: { id, name, version: '1.2.0', description, ui: { mobile: { pages: [], capabilities: [] } } },
    stage: 'release',
    source: 'marketplace',
    visibility: 'public',
    status: 'ready',
    hasMobileUi: true,
    mobilePackageVersion: '1.2.0',
    mobileContentHash: packages.get(id)?.sha256,
    mobileRelayCommands: ['status'],
  });
  // `installed` is looked up at each call, so a search after an install already shows the local
  // version.
  const offered = ({ id, name, description, tags, downloads }: MiniApp) => ({
    id,
    name,
    version: '1.2.0',
    description,
    tags,
    downloads,
    visibility: 'public',
    installed: installed.has(id),
    localVersion: installed.has(id) ? '1.2.0' : null,
  });
  // Does not carry out the command: it sends the name back with a fixed line. Two routes share it,
  // and both still refuse an unknown app.
  const run: Handler = (call) => json({ ok: true, command: call.text('command'), output: `${find(call).name}：一切正常` });

  const routes: Readonly<Record<string, Handler>> = {
    'GET /agent/ext/list': ({ text }) =>
      json({ items: shelf.filter(({ id }) => installed.has(id) && (text('id') === '' || text('id') === id)).map(listed) }),
    'GET /agent/ext/market/search': ({ text }) => {
      const query = text('q');
      // Looks in name and description, not in tags, and ignores case. An empty query is contained
      // in every text and so finds the whole shelf.
      const results = shelf.filter(({ name, description }) => `${name} ${description}`.toLowerCase().includes(query.toLowerCase()));
      return json({ query, total: results.length, results: results.map(offered) });
    },
    'GET /agent/ext/market/discover': () => {
      // `reverse` works in place, so it gets a copy; otherwise `monthly`, which is this same
      // array, would be turned round too.
      const all = shelf.map(offered);
      return json({ ok: true, data: { featured: all.slice(0, 2), fresh: [...all].reverse(), monthly: all } });
    },
    'GET /agent/ext/market/list': () => json({ ok: true, data: { total: shelf.length, page: 1, limit: 50, items: shelf.map(offered) } }),
    'GET /agent/ext/market/detail/:id': (call) => json({ ok: true, data: offered(find(call)) }),
    'POST /agent/ext/market/install': (call) => {
      // The id comes in the body here, so it is handed to `find` as if it stood in the path. An
      // unknown one is refused before anything is installed or emitted.
      const { id } = find({ ...call, params: { id: call.text('id') } });
      // Installing twice leaves the set as it is, but the event goes out each time.
      installed.add(id);
      emit({ type: 'ext.installed', data: { pluginId: id } });
      return json({ ok: true, id, version: '1.2.0', source: 'marketplace' });
    },
    'GET /agent/ext/market/source/:id': (call) => {
      const { name, colour, page } = find(call);
      // The same call that filled the zip, so the source shown is the page that was packed. It
      // comes in one piece, hence `eof`.
      return json({ ok: true, data: { path: 'index.html', text: frame(name, colour, page), eof: true } });
    },
    'GET /agent/ext/market/:id/ratings': (call) => json({ ok: true, data: { items: ratings.get(find(call).id) ?? [] } }),
    'POST /agent/ext/market/:id/rate': (call) => {
      const { id } = find(call);
      // Puts a new list in place of the old one, with the newest rating last.
      ratings.set(id, [...(ratings.get(id) ?? []), { score: Number(call.input['score']), comment: call.text('comment') }]);
      return json({ ok: true });
    },
    'GET /agent/ext/:id/bundle': (call) => json(packages.get(find(call).id)),
    'GET /agent/ext/:id/icon': (call) => {
      const { colour, sign } = find(call);
      const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96"><rect width="96" height="96" rx="22" fill="${colour}"/><text x="48" y="64" font-family="sans-serif" font-size="44" fill="#fff" text-anchor="middle">${sign}</text></svg>`;
      // The text is encoded as UTF-8 first, which signs such as 灯 need.
      return json({ contentType: 'image/svg+xml', dataBase64: Buffer.from(svg).toString('base64') });
    },
    'GET /agent/ext/:id/data-version': () => json({ ok: true, v: 1 }),
    'POST /agent/ext/:id/run': run,
    'POST /agent/ext/:id/relay-read': run,
  };
  return { routes };
}
