import { expect, it } from 'vitest';
import { wait } from '../../../../lib/clock';
import { codedError, isAbort } from '../../../../lib/coded-error';
import { createManualClock } from '../../../../lib/manual-clock';
import { bindRequestBudget, RequestBudget } from '../../../../lib/request-budget';
import { createCallingPhone } from '../../../../tests/contracts/calling-phone';
import { createMemoryHttp, type MemoryReply } from '../../../platform/http/memory';
import type { EngineRequestOptions } from './engine-request-options';
import type { DcRequest, DcResponse } from './engine-transports';
import { withPreparedDirectTransport } from './model/prepared-config';

const LAN = 'http://10.0.0.2:4040';
const settings = { accountBaseUrl: 'https://account.test', serverBaseUrl: 'https://server.test' };

function start(answer: (url: string, token: string) => MemoryReply | Promise<MemoryReply> = () => ({ body: '{"by":"http"}' })) {
  const clock = createManualClock();
  const sent: string[] = [];
  const http = createMemoryHttp(({ method, url, headers = {} }) => {
    const token = headers['Authorization']?.replace('Bearer ', '') ?? '';
    sent.push(`${method} ${url.replace(/\?.*/, '')} ${token}`);
    return answer(url, token);
  });
  const phone = createCallingPhone({ http, clock, settings });
  const channel = {
    isAlive: true,
    lastReceivedAgoMs: 0,
    bufferedAmount: 0,
    frameXray: { envelopes: {}, sseTypes: {} },
    isDirect: true,
    asked: [] as DcRequest[],
    openStream: () => () => undefined,
    answer: (): Promise<DcResponse> => Promise.resolve({ status: 200, headers: {}, bodyText: '{"by":"dc"}' }),
    request(request: DcRequest) {
      channel.asked.push(request);
      return channel.answer();
    },
  };
  const fail = (code: string) => {
    channel.answer = () => Promise.reject(codedError(code));
  };
  const { engine, config } = phone;
  return {
    ...phone,
    channel,
    clock,
    fail,
    sent,
    read: (options: EngineRequestOptions = {}, at = config) =>
      engine.operationRequest(at, 'agentApi.getSession', { sessionId: 's1' }, { token: 'A', ...options }),
    write: (options: EngineRequestOptions = {}, at = config) =>
      engine.operationRequest(at, 'agentApi.prompt', { sessionId: 's1' }, { token: 'A', body: '{}', ...options }),
  };
}

const tunnel = (method: string, rest: string, token = 'A') =>
  `${method} https://server.test/api/v1/mobile/devices/pc-studio/agent/${rest} ${token}`;

it('gives the data channel its share of the time, and the rest to the next road', async () => {
  const { channel, fail, transports, read, write, sent, clock, config } = start();
  transports.registerWebRtcTransport(channel);
  await read({ workspace: ' /a ' });
  await read({ timeoutMs: 3000 });
  await read({ timeoutMs: 1 });
  await write({ timeoutMs: 3000 });
  expect(channel.asked.map(({ timeoutMs }) => timeoutMs)).toEqual([1800, 1500, 1, 3000]);
  expect(channel.asked[0]).toMatchObject({ method: 'GET', path: '/agent/sessions/s1', headers: { 'X-Fenn-Workspace': '%2Fa' } });
  expect(sent).toEqual([]);

  fail('rtc_request_timeout');
  expect(await read()).toEqual({ by: 'http' });
  expect(transports.getRequestMetrics()[0]).toMatchObject({ routes: ['dc', 'tunnel'], fallback: 'rtc_request_timeout', error: null });
  await write();
  expect(transports.getRequestMetrics()[0]).toMatchObject({ routes: ['tunnel'], fallback: 'rtc_business_cooldown' });
  await expect(read({ directOnly: true })).rejects.toThrow('rtc_request_timeout');
  expect([channel.asked.length, sent.length]).toEqual([6, 2]);
  await clock.advance(5000);
  channel.answer = () => Promise.resolve({ status: 204, headers: {}, bodyText: '' });
  expect(await read()).toBeUndefined();

  // A byte body would lose its content on the channel; calls on the local network never use it.
  await write({ body: new Uint8Array(3) });
  await read({}, { ...config, lanBaseUrl: LAN });
  expect([channel.asked.length, sent.at(-1)]).toEqual([7, `GET ${LAN}/agent/sessions/s1 A`]);
});

it('never sends a write again that may have arrived', async () => {
  const { channel, fail, transports, write, sent } = start();
  transports.registerWebRtcTransport(channel);
  fail('rtc_frame_too_large');
  expect(await write()).toEqual({ by: 'http' });
  await expect(write({ directOnly: true })).rejects.toThrow('直连请求过大，不能回落云中继');
  for (const code of ['rtc_chunk_busy', 'rtc_closed']) {
    fail(code);
    await expect(write()).rejects.toThrow(code);
  }
  expect(sent).toEqual([tunnel('POST', 'sessions/s1/prompt')]);
});

it('lets nothing through the cloud that must not pass there', async () => {
  const { channel, clock, config, engine, transports, read, sent } = start();
  const waits: number[] = [];
  let ready = false;
  transports.registerDirectTransportAwaiter((ms) => {
    waits.push(ms);
    return Promise.resolve(ready);
  });
  const direct = { directOnly: true };
  const asset = (options: EngineRequestOptions = {}) =>
    engine.operationRequest(config, 'pcRuntimeClient.assetUploadStatus', { uploadId: 'u' }, { ...direct, ...options });
  await expect(read({ ...direct, skipDirectWait: true })).rejects.toThrow('直连尚未就绪，请重试连接');
  await expect(read(direct)).rejects.toThrow('需 WiFi 局域网或蜂窝直连（App 面零中继）');
  ready = true;
  transports.registerWebRtcTransport({ ...channel, isDirect: false });
  expect(await read(direct)).toEqual({ by: 'dc' });
  await expect(read({ ...direct, directPathOnly: true, timeoutMs: 700 })).rejects.toThrow('App 面零中继');
  await expect(asset()).rejects.toThrow('App 面零中继');
  expect(waits).toEqual([4500, 630, 4500]);
  transports.registerWebRtcTransport(channel);
  expect(await asset()).toEqual({ by: 'dc' });

  const prepared = withPreparedDirectTransport(bindRequestBudget({ ...config, lanBaseUrl: LAN }, new RequestBudget(clock, 300)));
  await expect(read(direct, prepared)).rejects.toThrow('应用连接已变化，请重试连接');
  const lan = { currentLanBaseUrl: () => LAN, isCurrentLanActive: () => true, renew: () => Promise.resolve(null) };
  transports.registerLanTransportHandler(lan);
  expect([await read(direct, prepared), sent]).toEqual([{ by: 'http' }, [`GET ${LAN}/agent/sessions/s1 A`]]);
});

it.each<[what: string, options: EngineRequestOptions, after: number]>([
  ['an ordinary call', {}, 4500],
  ['a call with little time', { timeoutMs: 100 }, 90],
  ['a call with much time', { timeoutMs: 30_000 }, 5000],
  ['a call that may not wait', { skipDirectWait: true }, 0],
])('%s without a direct way says so before its own end', async (_, options, after) => {
  const { clock, transports, write, sent } = start();
  transports.registerDirectTransportAwaiter((ms) => wait(clock, ms).then(() => false));
  const ended = write({ directOnly: true, ...options }).catch((error: unknown) => [error, clock.monotonic()]);
  await clock.advance(30_000);
  expect(await ended).toEqual([expect.objectContaining({ code: 'direct_only_unavailable' }), after]);
  expect([sent, clock.pending()]).toEqual([[], 0]);
});

it('gives up a reply that grows too large while it arrives', async () => {
  let arrived = 0;
  async function* endless() {
    for (; arrived < 60; arrived++) yield await Promise.resolve('x'.repeat(1_000_000));
  }
  const { client, config } = start(() => ({ body: endless() }));
  await expect(client.fetchExtBundle(config, 'A', 'lamp')).rejects.toMatchObject({ code: 'app_shell_too_large' });
  expect(arrived).toBeLessThan(6);
});

it('repeats a refused read once with a new token; a refused write only makes sure that there is one', async () => {
  const { clock, config, refresh, requests, transports, read, write, sent } = start((_, token) =>
    token === 'C' ? { body: '{}' } : { status: 401, body: 'no' },
  );
  let fresh: string | null = 'B';
  refresh.registerTokenRefreshHandler(
    () => Promise.resolve(fresh),
    (token) => token !== 'foreign',
  );
  await expect(read()).rejects.toMatchObject({ name: 'OrvoRequestError', status: 401, message: '请求失败：401 no' });
  expect(sent).toEqual([tunnel('GET', 'sessions/s1'), tunnel('GET', 'sessions/s1', 'B')]);
  expect([requests.length, transports.getRequestMetrics().map(({ status }) => status)]).toEqual([2, [401, 401]]);
  fresh = 'C';
  expect(await read({ token: 'B' })).toEqual({});
  await expect(write({ token: 'D' })).rejects.toMatchObject({ status: 401 });
  await clock.settle();
  expect(refresh.newestOf('D')).toBe('C');
  // Begun under another account: it must not go on under this one.
  await expect(read({ token: 'foreign' })).rejects.toMatchObject({ status: 401 });
  expect(sent.length).toBe(6);

  let ticket: string | null = null;
  transports.registerLanTransportHandler({
    currentLanBaseUrl: () => LAN,
    renew: ({ token }) => Promise.resolve(token === 'A' ? ticket : null),
  });
  const atHome = { ...config, lanBaseUrl: LAN };
  await expect(read({}, atHome)).rejects.toMatchObject({ name: 'LanTransportLostError', message: 'lan 票续期失败，回落隧道' });
  ticket = 'C';
  expect(await read({}, atHome)).toEqual({});
});

it('drops a read when the connection changes hands, and lets a write finish', async () => {
  const held: (() => void)[] = [];
  const { read, write, rotateReadEpoch, clock } = start(() => new Promise((resolve) => held.push(() => resolve({ body: '{}' }))));
  const results = Promise.allSettled([read(), write(), read({ method: 'POST', controlRead: true })]);
  await clock.settle();
  rotateReadEpoch();
  await clock.settle();
  for (const answer of held) answer();
  const [first, second, third] = await results;
  expect([first, third].every((result) => result.status === 'rejected' && isAbort(result.reason))).toBe(true);
  expect(second).toEqual({ status: 'fulfilled', value: {} });
  expect(clock.pending()).toBe(0);
});

it('tells the diagnostics of every call, and nobody of the proof that opens an asset', async () => {
  const { engine, config, transports, requests, traffic, read } = start((url) =>
    url.includes('sessions') ? { body: '{"success":false,"status":"diff","contentVersion":"v1"}' } : { body: '' },
  );
  const seen: string[] = [];
  transports.registerRequestMetricObserver(({ path }) => {
    seen.push(path);
    throw new Error('observer');
  });
  const reader = { appId: 'a', proof: 'secret', exp: '7' };
  const chunk = engine.operationRequest(config, 'pcRuntimeClient.fetchAssetChunk', { assetId: 'x', offset: 0, length: 9, reader });
  await expect(chunk).rejects.toThrow(SyntaxError);
  await read({ meterTrigger: 'list-sync' });
  expect(seen).toEqual(['/agent/asset/x', '/agent/sessions/s1']);
  expect(transports.getRequestMetrics().map(({ path, businessOk }) => [path, businessOk])).toEqual([
    ['/api/v1/mobile/devices/pc-studio/agent/sessions/s1', false],
    [expect.stringMatching(/&readerApp=a&readerProof=…&exp=7$/), undefined],
  ]);
  expect(requests[1]).toMatchObject({
    trigger: 'list-sync',
    transport: 'tunnel',
    payloadBytes: 55,
    cacheOutcome: 'diff',
    contentVersion: 'v1',
  });
  expect(traffic.at(-1)).toMatchObject({ dir: 'down', category: '/sessions/s1', bytes: 55 });
});
