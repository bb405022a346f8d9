// The market as a computer relays it, and the owner's favourites.
import { messageOf } from '../../lib/coded-error';
import { listOf } from '../../lib/json';
import { entryOf } from '../../lib/records';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { InstalledApps } from './installed';
import { indexOf } from './packages';
import { appBy, shelf, type MiniApp } from './shelf';

interface MarketRoutesOptions {
  readonly apps: InstalledApps;
  /** Names the account that the computer is signed in to. */
  readonly userId: string;
  /** Where a service of this world answers. */
  readonly originOf: (name: string) => string;
}

const PAGE = 100;
/**
 * Counted in characters of the string, not in bytes.
 */
const PIECE = 65_536;

/** What lies in every app's source: a long folder, and a file of 150 kB. */
const sourceOf = (app: MiniApp): Readonly<Record<string, string>> => ({
  'index.html': indexOf(app, '1.2.0'),
  'README.md': `# ${app.name}\n\n${app.description}\n`,
  'data/history.log': '2027-01-01 一切正常\n'.repeat(5000),
  ...Object.fromEntries(
    Array.from({ length: 130 }, (_, at) => [`data/days/day-${String(at + 1).padStart(3, '0')}.json`, `{"day":${at + 1}}`]),
  ),
});

/** A folder comes page by page, of a file only the beginning. */
function browse(app: MiniApp, path: string, offset: number) {
  const files = sourceOf(app);
  // An exact file name wins; any other path is treated as a folder.
  const content = entryOf(files, path);
  if (content !== undefined) return { kind: 'file', path, content: content.slice(0, PIECE), truncated: content.length > PIECE };
  // The slash keeps "data" from matching names that merely begin with those letters. The root
  // needs no prefix.
  const start = path === '' ? '' : `${path}/`;
  const rest = Object.keys(files).flatMap((file) => (file.startsWith(start) ? [file.slice(start.length)] : []));
  // Cuts each name after its first slash and merges the doubles: at the root
  // "data/days/day-001.json" becomes "data/", once for all files below it. Sorting fixes the
  // order, so that offsets mean the same on every page.
  const names = [...new Set(rest.map((file) => file.replace(/\/.*/, '/')))].sort();
  if (names.length === 0) throw new Refusal(json({ ok: false, error: 'source_not_found' }, 404));
  const items = names.slice(offset, offset + PAGE).map((name) => {
    // At most one slash is left, at the end, and it marks a folder; that is why a name changed by
    // this is a directory.
    const bare = name.replace('/', '');
    return { name: bare, path: start + bare, directory: name !== bare };
  });
  // With 130 names, offset 0 gives 100 < 130 and so another page; offset 100 gives 200 < 130,
  // which is false.
  return { kind: 'directory', path, items, hasMore: offset + PAGE < names.length };
}

export function marketRoutes({ apps, userId, originOf }: MarketRoutesOptions): Readonly<Record<string, Handler>> {
  const ratings = new Map<string, { readonly score: number; readonly comment: string }[]>([
    ['tea-timer', [{ score: 5, comment: '终于不会泡过头了' }]],
  ]);
  // Because refuse returns never, the result is a MiniApp without a further check. It is declared
  // below, which works since find is first called after both exist.
  const find = (id: string): MiniApp => appBy(id) ?? refuse();
  const refuse = (): never => {
    throw new Refusal(json({ ok: false, error: '未找到该应用' }, 404));
  };
  const asked = ({ params }: Call) => find(params['id'] ?? '');
  // No iconAt gives an empty address; "account" points to the account service, and any other value
  // becomes a folder name at the service "elsewhere".
  const iconUrl = ({ id, iconAt }: MiniApp) => {
    if (iconAt === undefined) return '';
    return iconAt === 'account' ? `${originOf('account')}/api/v1/app-icons/${id}` : `${originOf('elsewhere')}/icons/${iconAt}/${id}`;
  };
  const row = (app: MiniApp) => {
    const { id, name, description, tags, downloads, visibility = 'public' } = app;
    const installed = apps.has(id);
    // Null tells "not installed" apart, since version has a value either way.
    const localVersion = installed ? apps.versionOf(id) : null;
    return {
      id,
      name,
      version: apps.versionOf(id),
      description,
      tags,
      downloads,
      visibility,
      iconUrl: iconUrl(app),
      installed,
      localVersion,
    };
  };
  // Leaves out every app that names a source, such as a local one. Rows are built anew on each
  // call, so they show the present installation state.
  const offered = () => shelf.filter(({ source }) => source === undefined).map(row);
  const favorites = () => json({ ok: true, userId, state: apps.favorites() });

  return {
    'GET /agent/ext/market/search': ({ text }) => {
      const query = text('q');
      // Ignores case and looks in name and description together; an empty query finds everything
      // on offer.
      const results = offered().filter(({ name, description }) => `${name} ${description}`.toLowerCase().includes(query.toLowerCase()));
      return json({ query, total: results.length, results });
    },
    'GET /agent/ext/market/discover': () => {
      const all = offered();
      // Reverses a copy, because reverse works in place and would turn monthly around as well.
      return json({ ok: true, data: { featured: all.slice(0, 2), fresh: [...all].reverse(), monthly: all } });
    },
    'GET /agent/ext/market/list': () => json({ ok: true, data: { total: offered().length, page: 1, limit: 50, items: offered() } }),
    'GET /agent/ext/market/detail/:id': (call) => json({ ok: true, data: row(asked(call)) }),
    'POST /agent/ext/market/install': async ({ text }) => {
      // Looks the id up first, so an unknown app is refused at once and not after the installation
      // time.
      const { id } = find(text('id'));
      if (!(await apps.install(id))) return json({ ok: false, error: '磁盘空间不足' });
      return json({ ok: true, id, version: apps.versionOf(id), source: 'marketplace' });
    },
    'GET /agent/ext/market/source/:id': (call) => json(browse(asked(call), call.text('path'), Number(call.text('offset') || 0))),
    'GET /agent/ext/market/:id/ratings': (call) => json({ ok: true, data: { items: ratings.get(asked(call).id) ?? [] } }),
    'POST /agent/ext/market/:id/rate': (call) => {
      const { id } = asked(call);
      const score = Number(call.input['score']);
      // Put as a negated range so that NaN is refused too: a missing score becomes NaN, for which
      // both comparisons are false, whereas testing for below 1 or above 5 would let it through.
      if (!(score >= 1 && score <= 5)) return json({ ok: false, error: '请先选择评分' });
      ratings.set(id, [...(ratings.get(id) ?? []), { score, comment: call.text('comment') }]);
      return json({ ok: true });
    },
    'GET /agent/ext/market/favorites': favorites,
    'POST /agent/ext/market/favorites': ({ input, text }) => {
      // Comes before the fold, so that commands meant for another account leave these favourites
      // alone.
      if (text('expectedUserId') !== userId) return json({ ok: false, error: '电脑登录的是另一个账号' });
      try {
        apps.fold(listOf(input['commands']));
        return favorites();
      } catch (error) {
        // A command that the fold rejects is answered as ok: false with its message, as the test
        // sees for a command without a sequence.
        return json({ ok: false, error: messageOf(error) });
      }
    },
  };
}
