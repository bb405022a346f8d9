// Who may open which app, as the market itself answers; and a stranger's host that has some of its icons.
import type { AccountService } from '../account/account-service';
import type { Peer } from '../wire/peer';
import { json } from '../wire/reply';
import { routes } from '../wire/routes';
import { iconOf } from './packages';
import { appBy } from './shelf';

/** Xiaohe has written the private ones. */
const AUTHOR = 204_811;

export const createMarketService = ({ tokens }: Pick<AccountService, 'tokens'>): Peer =>
  routes({
    'GET /api/apps/:id/access': ({ params, headers }) => {
      const app = appBy(params['id'] ?? '');
      const listed = app !== undefined && app.source === undefined;
      const visibility = app?.visibility ?? 'public';
      const asker = tokens.userOf((headers['authorization'] ?? '').replace(/^Bearer /, ''));
      const allowed = listed && (visibility === 'public' || asker === AUTHOR);
      return json({ ok: true, data: { allowed, visibility, listed, source: listed ? 'marketplace' : 'not_listed' } });
    },
  });

export const strangersHost: Peer = routes({
  'GET /icons/elsewhere/:id': ({ params }) => {
    const app = appBy(params['id'] ?? '');
    const icon = app === undefined ? undefined : iconOf(app);
    return icon === undefined ? { status: 404 } : { status: 200, headers: { 'content-type': icon.contentType }, body: icon.bytes };
  },
});
