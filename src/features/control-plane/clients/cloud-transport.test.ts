import { expect, it } from 'vitest';
import { wait } from '../../../../lib/clock';
import { createManualClock } from '../../../../lib/manual-clock';
import { createMemoryHttp } from '../../../platform/http/memory';
import { createCloudTransport } from './cloud-transport';
import { createTokenRefresh } from './token-refresh';

function start(delayMs = 0) {
  const clock = createManualClock();
  const sent: string[] = [];
  const valid = new Set<string>();
  const http = createMemoryHttp(async ({ headers = {}, signal }) => {
    const token = headers['Authorization']?.slice('Bearer '.length) ?? '';
    sent.push(token);
    if (delayMs > 0) await wait(clock, delayMs, signal);
    return { status: valid.has(token) ? 200 : 401, body: 'text' };
  });
  const refresh = createTokenRefresh();
  const cloud = createCloudTransport({ http, clock, refresh });
  return {
    clock,
    cloud,
    refresh,
    sent,
    valid,
    ask: async (token: string) => (await cloud.cloudTransportFetch('https://a.test/', token)).status,
  };
}

it('keeps every exchange within its time, and frees the clock', async () => {
  const { clock, cloud } = start(100);
  const results = Promise.allSettled([
    cloud.boundedFetch('https://a.test/', {}, 100),
    cloud.boundedFetch('https://a.test/', {}, 101),
    cloud.boundedFetch('https://a.test/', { signal: AbortSignal.abort() }),
  ]);
  await clock.advance(101);
  expect(await results).toMatchObject([
    { reason: { message: 'request_timeout' } },
    { value: { status: 401, text: 'text' } },
    { reason: { name: 'AbortError', message: 'request_aborted' } },
  ]);
  expect(clock.pending()).toBe(0);
});

it('reads no answer without end', async () => {
  async function* endless() {
    for (;;) yield await Promise.resolve(new Uint8Array(1024 * 1024));
  }
  const http = createMemoryHttp(() => ({ body: endless() }));
  const cloud = createCloudTransport({ http, clock: createManualClock(), refresh: createTokenRefresh() });
  await expect(cloud.boundedFetch('http://home.test/')).rejects.toThrow('network_body_too_long');
});

it('refreshes a refused token once for all, and remembers what took its place', async () => {
  const { ask, refresh, sent, valid } = start();
  let refreshed = 0;
  expect(await ask('A')).toBe(401);
  const unregister = refresh.registerTokenRefreshHandler(() => {
    valid.clear();
    valid.add(`B${++refreshed}`);
    return Promise.resolve(`B${refreshed}`);
  });
  sent.length = 0;
  expect(await Promise.all(Array.from({ length: 10 }, () => ask('A')))).toEqual(Array(10).fill(200));
  expect([refreshed, sent.length, await ask('A'), sent.at(-1), sent.length]).toEqual([1, 20, 200, 'B1', 21]);

  refresh.forgetTokens();
  unregister();
  expect([await ask('A'), sent.at(-1)]).toEqual([401, 'A']);
});

it('follows a token through its refreshes, and forgets the oldest of more than eight', async () => {
  const { refresh } = start();
  let refreshed = 0;
  refresh.registerTokenRefreshHandler(() => Promise.resolve(`t${++refreshed}`));
  for (const used of ['t0', 't1', 't0', 't2']) await refresh.ensureFreshToken(used);
  expect([refreshed, refresh.newestOf('t0'), refresh.newestOf('t3')]).toEqual([3, 't3', 't3']);
  for (let index = 0; index < 6; index++) await refresh.ensureFreshToken(`other${index}`);
  expect([refresh.newestOf('t0'), refresh.newestOf('t1')]).toEqual(['t0', 't3']);
});
