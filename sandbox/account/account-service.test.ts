import { describe, expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld } from '../world';
import type { TextMessage } from './text-codes';

const phone = '13800138001';

type Said = { readonly [Field in 'error' | 'phone' | 'access_token' | 'refresh_token']?: string };

function signedOut(seed = 1) {
  const clock = createManualClock();
  const messages: TextMessage[] = [];
  const world = createWorld({ clock, random: createSeededRandom(seed), chores: 0, deliver: (message) => messages.push(message) });
  const ask = async (method: string, path: string, body?: unknown, token = '') => {
    const reply = await world.http.request({
      method,
      url: world.settings.accountBaseUrl + path,
      headers: { authorization: `Bearer ${token}` },
      ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    });
    return { status: reply.status, ...(JSON.parse((await reply.text()) || '{}') as Said) };
  };
  return { clock, world, messages, ask, post: (path: string, body: unknown) => ask('POST', path, body) };
}

describe('the account service', () => {
  it('locks a number after five wrong passwords, until a quarter of an hour has passed', async () => {
    const { clock, post } = signedOut();
    const login = (password: string) => post('/api/v1/auth/login/password', { phone, password });
    for (let tries = 0; tries < 5; tries++) expect((await login('wrong')).error).toBe('authentication_failed');
    expect((await login('Orvo2027')).error).toBe('account_locked');
    await clock.advance(900_000);
    expect((await login('Orvo2027')).status).toBe(200);
  });

  it('sends one code a minute, takes it once, and resets a password with it', async () => {
    const { clock, post, messages } = signedOut();
    const send = () => post('/api/v1/auth/sms/send', { phone, purpose: 'reset_password' });
    const reset = (code: string, password: string) => post('/api/v1/auth/password/reset', { phone, code, new_password: password });
    expect([(await send()).status, (await send()).error]).toEqual([200, 'code_send_too_frequent']);
    const { code = '' } = messages[0] ?? {};
    expect((await reset(code, 'short')).error).toBe('invalid_password');
    expect((await reset(code === '000000' ? '000001' : '000000', 'Better2027')).error).toBe('code_mismatch');
    expect((await reset(code, 'Better2027')).status).toBe(200);
    expect((await reset(code, 'Better2027')).error).toBe('code_expired');
    expect((await post('/api/v1/auth/login/password', { phone, password: 'Better2027' })).status).toBe(200);
    await clock.advance(60_000);
    expect((await send()).status).toBe(200);
  });

  it('takes a refresh token once, also one of an earlier run', async () => {
    const { world, ask, post } = signedOut();
    const first = await post('/api/v1/auth/login/password', { phone, password: 'Orvo2027' });
    world.account.tokens.expireAccess();
    expect((await ask('GET', '/api/v1/user/profile', undefined, first.access_token)).error).toBe('token_expired');
    const refresh = (to: typeof post) => to('/oauth/token', { grant_type: 'refresh_token', refresh_token: first.refresh_token });
    const second = await refresh(post);
    expect((await ask('GET', '/api/v1/user/profile', undefined, second.access_token)).phone).toBe(phone);
    expect((await refresh(post)).error).toBe('invalid_grant');

    const later = signedOut(2);
    expect((await refresh(later.post)).status).toBe(200);
    expect((await refresh(later.post)).error).toBe('invalid_grant');
  });
});
