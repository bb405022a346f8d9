import { describe, expect, it } from 'vitest';
import { wait } from '../../../../lib/clock';
import { createManualClock } from '../../../../lib/manual-clock';
import { createMemoryHttp, type MemoryReply } from '../../../platform/http/memory';
import type { HttpRequest } from '../../../platform/http/port';
import { createReadEpochService } from '../realtime/read-epoch-service';
import { createAccountClient, type AccountClient } from './account-client';
import { createAccountRequests } from './account-requests';
import { createCloudTransport, type ReadReply } from './cloud-transport';
import { createTokenRefresh } from './token-refresh';

const service = 'https://account.test';

function open(answer: (request: HttpRequest) => MemoryReply | Promise<MemoryReply> = () => ({})) {
  const clock = createManualClock();
  const sent: string[] = [];
  const http = createMemoryHttp((request) => {
    const { method, url, body = '' } = request;
    sent.push(`${method} ${url.slice(service.length)} ${String(body)}`.trim());
    return answer(request);
  });
  const refresh = createTokenRefresh();
  const readEpochs = createReadEpochService();
  const request = createAccountRequests({
    clock,
    refresh,
    cloud: createCloudTransport({ http, clock, refresh }),
    currentReadEpoch: readEpochs.currentReadEpoch,
    metering: { recordTraffic: () => undefined, classifyAccountPath: () => '' },
  });
  return { clock, sent, refresh, readEpochs, request, client: createAccountClient(request) };
}

it.each<[(client: AccountClient) => Promise<unknown>, string]>([
  [
    (c) => c.registerDeviceSession(service, 't', { deviceId: 'm', deviceName: 'Orvo', platform: 'android' }),
    'POST /api/v1/device-sessions/current {"device_id":"m","name":"Orvo","platform":"android","s5_batch_v1":true}',
  ],
  [(c) => c.getBillingStatement(service, 't', { limit: 500, cursor: 'a b' }), 'GET /api/v1/billing/statement?limit=100&cursor=a+b'],
  [(c) => c.getBillingStatement(service, 't', { limit: 0 }), 'GET /api/v1/billing/statement'],
  [(c) => c.getPaymentOrder(service, 't', 'a/b c'), 'GET /api/v1/billing/payment-orders/a%2Fb%20c'],
  [
    (c) => c.sendCard(service, 't', { to: ['7'], type: 'text' }),
    'POST /api/v1/user/cards {"to":["7"],"type":"text","text":"","payload":"","expires_in":0}',
  ],
  [(c) => c.unblockUser(service, 't', '7'), 'DELETE /api/v1/user/block {"user_id":"7"}'],
  [(c) => c.confirmQrTicket(service, 'q', 'm', 'Orvo'), 'POST /api/v1/auth/qr/ticket/q/confirm {"deviceId":"m","deviceName":"Orvo"}'],
])('%s', async (call, expected) => {
  const { client, sent } = open();
  await call(client);
  expect(sent).toEqual([expected]);
});

it('never asks for another address than the one meant', async () => {
  const { client, sent } = open();
  await expect(client.getOtherProfile(service, 't', '..')).rejects.toThrow('agent_path_unsafe');
  await expect(client.friendCommand('http://192.168.1.9', 't', 'list')).rejects.toThrow('account_transport_untrusted');
  expect(sent).toEqual([]);
});

describe('a refusal', () => {
  const auth = '/api/v1/auth/sms/send';
  it.each<[string, MemoryReply, object]>([
    [auth, { status: 401 }, { body: '手机号或密码不正确。若尚未设置密码，请用验证码登录，或选择“设置 / 忘记密码”。' }],
    [auth, { status: 403, body: '{"error":"enterprise_account_restricted","message":" "}' }, { body: '企业账号不支持该操作' }],
    [
      auth,
      { status: 429, body: '{"error":"code_daily_limit"}', headers: { 'retry-after': '120' } },
      { code: 'code_daily_limit', retryAfter: 120 },
    ],
    [auth, { status: 429, headers: { 'retry-after': 'Fri, 01 Jan 2027 00:00:30 GMT' } }, { retryAfter: 30 }],
    [
      '/x',
      { status: 500, body: '<!DOCTYPE html><p>' },
      { body: `账号服务返回了网页内容，请检查账号服务地址是否指向 API 服务（${service}）` },
    ],
    [
      '/x',
      { status: 409, body: '{"error":"sold_out","message":"套餐已售完。"}' },
      { code: 'sold_out', text: '请求失败：409 套餐已售完。' },
    ],
    ['/x', { status: 400, body: `{"error":" "}${'x'.repeat(250)}` }, { body: `{"error":" "}${'x'.repeat(167)}...（${service}）` }],
    ['/x', { body: 'no json' }, { message: '账号服务返回了无法识别的内容，请稍后重试。' }],
    ['/api/v1/user/search', { body: `"${'x'.repeat(262_143)}"` }, { code: 'response_too_large', status: 502 }],
    ['/api/v1/user/friends', { status: 500, body: 'no json' }, { code: 'invalid_response' }],
    ['/api/v1/user/friends', { body: Uint8Array.of(0x22, 0xff, 0x22) }, { code: 'invalid_response' }],
  ])('of %s says what people can do: %j', async (path, reply, expected) => {
    await expect(open(() => reply).request(service, path)).rejects.toMatchObject(expected);
  });

  it('is told apart from no answer and from work that nobody wants any more', async () => {
    const { client, readEpochs, clock } = open(async ({ url, signal }) => {
      if (url.endsWith('/cards')) throw new TypeError('network request failed');
      await wait(clock, 1000, signal);
      return {};
    });
    await expect(client.sendCard(service, 't', { to: [], type: 'text' })).rejects.toMatchObject({ code: 'account_transport_unavailable' });
    const read = client.getCardBadge(service, 't');
    const write = client.requestDeactivate(service, 't', '1');
    readEpochs.rotate().release();
    await expect(read).rejects.toMatchObject({ name: 'AbortError' });
    await clock.advance(1000);
    expect([await write, clock.pending()]).toEqual([{}, 0]);
  });
});

it('gives up a reply of 60 MB about other people as soon as it is too long', async () => {
  let arrived = 0;
  async function* endless() {
    for (; arrived < 60; arrived++) yield await Promise.resolve('x'.repeat(1_000_000));
  }
  const { request, client } = open(() => ({ body: endless() }));
  await expect(request(service, '/api/v1/user/friends')).rejects.toMatchObject({ code: 'response_too_large', status: 502 });
  expect(arrived).toBeLessThan(4);
  await expect(client.getCardsWith(service, 'token', '7')).rejects.toMatchObject({ code: 'response_too_large' });
  expect(arrived).toBeLessThan(12);
});

it('hands a reply on as it came to a call that judges for itself', async () => {
  const text = '{"code":40301,"message":"你已不在群里"}';
  const { request } = open(() => ({ status: 502, body: text }));
  const judge = ({ status, text: body }: ReadReply) => [status, body];
  const path = '/api/v1/user/friends/groups/7';
  expect(await request(service, path, { judge })).toEqual([502, text]);
  await expect(request(service, path, { judge, largestReply: 40 })).rejects.toMatchObject({ code: 'response_too_large' });
});

it('goes out once more with a fresh token, and never a third time', async () => {
  const { client, refresh, sent } = open(() => ({ status: 401 }));
  refresh.registerTokenRefreshHandler(() => Promise.resolve('new'));
  await expect(client.createInviteLink(service, 'old')).rejects.toMatchObject({ status: 401 });
  await expect(client.sendLoginCode(service, '1')).rejects.toMatchObject({ status: 401 });
  expect(sent.length).toBe(3);
});
