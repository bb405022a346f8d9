import { expect, it } from 'vitest';
import { abortError } from '../../../../lib/coded-error';
import type { Core } from '../../control-plane/runtime/core';
import { checkMobileAppAccess } from './check-mobile-app-access';

const checked = '无法确认应用权限，请联网后重试';
const answer = (data: object, status = 200) => ({ status, text: JSON.stringify({ ok: true, data }) });
const open = { allowed: true, visibility: 'public', listed: true, source: 'marketplace' };
const unlisted = { ...open, allowed: false, listed: false, source: 'not_listed' };

const market = 'marketplace';
const cases: readonly (readonly [known: object, reply: unknown, found: string])[] = [
  [{ source: 'local' }, 'nobody asks', 'public'],
  [{ source: market }, answer(open), 'public, listed as public'],
  [{}, answer({ ...open, visibility: 'private' }), 'private, listed as private'],
  [{}, answer({ ...open, visibility: 'private', allowed: false }), '当前账号没有此应用的访问权限，请联系作者授权, listed as private'],
  [{ source: 'local', visibility: 'private' }, answer(unlisted), 'public'],
  [{ source: market }, answer(unlisted), '当前账号没有此应用的访问权限，请联系作者授权'],
  [{}, answer({ ...open, allowed: 'true' }), '应用权限服务尚未就绪，请重试'],
  [{}, { status: 200, text: '<html>' }, '应用权限服务尚未就绪，请重试'],
  [{}, answer(open, 503), 'public'],
  [{ visibility: 'private' }, answer(open, 503), checked],
  [{}, answer(open, 403), checked],
  [{}, new TypeError('no network'), 'public'],
  [{ visibility: 'private' }, new TypeError('no network'), checked],
  [{ visibility: 'private' }, abortError('request_aborted'), '应用权限确认超时，请检查网络后重试'],
  [{ stage: 'alpha' }, answer(open), '应用安装 stage 无效，请重新安装'],
];

it('opens an app for whoever may open it, also while the market is silent, unless it is private', async () => {
  for (const [known, reply, found] of cases) {
    const asked: unknown[] = [];
    const cloudTransportFetch = (url: string, token: string) => {
      asked.push(url, token);
      return reply instanceof Error ? Promise.reject(reply) : Promise.resolve(reply);
    };
    const core = {
      calls: { cloud: { cloudTransportFetch } },
      read: () => ({ accountAccessToken: 'T' }),
      deps: { platform: { appConfig: { marketBaseUrl: 'https://market.test/' } } },
    } as unknown as Core;
    let listed = '';
    const app = { id: 'a b', visibility: undefined, ...known };
    const told = checkMobileAppAccess(core, app, (visibility) => (listed = `, listed as ${visibility}`), new AbortController().signal);
    expect((await told.catch((error: unknown) => (error as Error).message)) + listed).toBe(found);
    expect(asked).toEqual(asked.length === 0 ? [] : ['https://market.test/api/apps/a%20b/access?stage=release', 'T']);
  }
});
