import { describe, expect, it } from 'vitest';
import { RequestBudget } from '../../../../lib/request-budget';
import { connectedSeed, openCore } from '../../../../tests/core';
import { createMemoryHttp, type MemoryReply } from '../../../platform/http/memory';
import { createLink } from '../connection/link';
import type { RuntimeData } from '../core/state';
import { createComputer, type ReadingCalls } from './computer';
import { LanTransportLostError } from './model/request-errors';

function open(seed: Partial<RuntimeData> = {}, answer: () => MemoryReply | Promise<MemoryReply> = () => ({ body: '{}' })) {
  const told: string[] = [];
  const sent: string[] = [];
  const http = createMemoryHttp(({ url, headers }) => {
    sent.push(`${new URL(url).host} ${headers?.['Authorization'] ?? ''}`);
    return answer();
  });
  const world = openCore({ seed: { ...connectedSeed, ...seed }, surroundings: { http } });
  const { submit, domains } = world.core;
  const tell = (name: string) => () => void told.push(name);
  const recovery = { request: tell('connect') };
  const reach = { settled: () => Promise.resolve(), computer: () => Promise.resolve(tell('reach')()) };
  const lan = {
    async dropToTunnel(why: string) {
      told.push(why);
      return (await submit([domains.connection.dropLan()])).status === 'committed';
    },
  };
  const computer = createComputer(world.core, { link: createLink(world.core), lan, reach, later: { recovery: recovery as never } });
  return { ...world, computer, told, sent };
}

const onLan = {
  transportMode: 'lan-direct',
  lanTicket: 'ticket',
  runtimeConfig: { ...connectedSeed.runtimeConfig, lanBaseUrl: 'http://lan.test' },
} as const;
const listWorkspaces = (calls: ReadingCalls) => calls.listSessionStatuses();
const transcribe = (calls: ReadingCalls) => calls.asr(new Uint8Array(3), 'audio/mp4');

describe('a call to the computer', () => {
  it('takes the road, the token and the time of the moment', async () => {
    const { computer, sent, clock, told } = open(onLan);
    await computer.read(listWorkspaces);
    const late = computer.read(() => new Promise(() => undefined));
    await Promise.all([expect(late).rejects.toThrow('request_timeout'), clock.advance(5000)]);
    expect([sent, told]).toEqual([['lan.test Bearer ticket'], []]);
  });

  it.each<[what: string, question: (calls: ReadingCalls) => Promise<unknown>, limit: number | 'work of 20 s' | undefined, end: number]>([
    ['has the usual time', listWorkspaces, undefined, 5000],
    ['lasts as long as its longest call', transcribe, undefined, 30_000],
    ['has the time that it was given', listWorkspaces, 12_000, 12_000],
    ['never cuts a call short', transcribe, 12_000, 30_000],
    ['ends with the work that it belongs to', transcribe, 'work of 20 s', 20_000],
    ['has the usual time within longer work', listWorkspaces, 'work of 20 s', 5000],
  ])('%s', async (_, question, limit, end) => {
    const { computer, clock } = open({}, () => new Promise(() => undefined));
    const work = new RequestBudget(clock, 20_000);
    const ended = computer.send(question, typeof limit === 'string' ? work : limit).catch((error: unknown) => [error, clock.monotonic()]);
    const began = clock.monotonic();
    await clock.advance(40_000);
    expect(await ended).toEqual([expect.objectContaining({ message: 'request_timeout' }), began + end]);
  });

  it.each([
    ['read', new TypeError('network'), 'reads again', ['LAN 请求网络错误']],
    ['read', new LanTransportLostError(), 'reads again', []],
    ['send', new LanTransportLostError({ isSilent: true }), 'reads again', ['reach', 'LAN 请求网络错误']],
    ['read', new Error('refused'), 'refused', []],
    ['send', new TypeError('network'), 'network', ['reach', 'LAN 请求网络错误']],
  ] as const)('%s, when the local network answers %s: %s', async (kind, failure, outcome, expected) => {
    const { computer, told } = open(onLan);
    let asked = 0;
    const work = computer[kind](() => (asked++ === 0 ? Promise.reject(failure) : Promise.resolve('reads again')));
    expect(await work.catch((error: unknown) => (error as Error).message)).toBe(outcome);
    expect(told).toEqual(expected);
  });

  it('waits for a token that an attempt to connect exposes', async () => {
    const { computer, told, core, clock } = open({ accessToken: null });
    const { connection } = core.domains;
    const answered = computer.read(listWorkspaces);
    await clock.advance(100);
    await core.submit([connection.beginRoute()]);
    await answered;
    expect(told).toEqual(['connect']);

    await core.submit([connection.deviceSelected()]);
    const refused = computer.read(listWorkspaces);
    await core.submit([connection.failed()]);
    await expect(refused).rejects.toThrow('尚未连接到 PC 运行时');
  });

  it('ends as cancelled when another computer takes over, and is refused without one', async () => {
    const { computer, core } = open();
    const { device, connection } = core.domains;
    const left = computer.send(() => new Promise(() => undefined));
    await core.submit([device.clearBinding(false), connection.deviceSelected()], { givesUp: 'computer' });
    await expect(left).rejects.toMatchObject({ name: 'AbortError', code: 'connection_owner_changed' });
    await expect(computer.read(listWorkspaces)).rejects.toThrow('请先登录 Orvo 账号并选择一台在线 PC');
  });
});

describe('a sealed question', () => {
  const tell = (calls: ReadingCalls, accountId: string) => calls.callFriendsBridge('command', accountId, { password: 'Orvo2027' });
  const inTheClear = { ...onLan.runtimeConfig, serverBaseUrl: 'http://10.0.0.9:81' };
  const offline = { code: 'pc_bridge_offline' };

  it.each<[when: string, seed: Partial<RuntimeData>, outcome: object, sent: readonly string[]]>([
    ['the home network is the road', onLan, { ok: true }, ['server.test Bearer account-token']],
    ['only roads in the clear are left', { runtimeConfig: inTheClear }, { code: 'computer_transport_untrusted' }, []],
    ['the phone is connecting', { connectionState: 'connecting' }, offline, []],
    ['there is no token yet', { accessToken: null }, offline, []],
    ['the account is unknown', { accountUser: null }, offline, []],
  ])('when %s', async (_, seed, outcome, expected) => {
    const { computer, sent, told } = open({ ...onLan, ...seed }, () => ({ body: '{"ok":true}' }));
    expect(await computer.sealed(tell).catch((error: unknown) => error)).toMatchObject(outcome);
    expect([sent, told]).toEqual([expected, []]);
  });

  it('goes out once and leaves no word of its answer in the diagnostics', async () => {
    const replies = [{ body: '"secret"'.padEnd(5000) }, { status: 401, body: 'secret' }];
    const { computer, core, sent } = open(onLan, () => replies.shift() ?? {});
    const { traffic } = core.deps.diagnostics;
    traffic.startTrafficRecording();
    expect(await computer.sealed(tell)).toBe('secret');
    await expect(computer.sealed(tell)).rejects.toMatchObject({ status: 401 });
    const kept = JSON.stringify([await traffic.stopTrafficRecording(), core.calls.transports.getRequestMetrics()]);
    expect([sent.length, kept.includes('5000'), kept.includes('secret')]).toEqual([2, true, false]);
  });

  it('drops the answer for an account that has left meanwhile', async () => {
    const { computer, core } = open(onLan, () => new Promise(() => undefined));
    const { device, connection } = core.domains;
    const asked = computer.sealed(tell);
    await core.submit([device.clearBinding(false), connection.deviceSelected()], { givesUp: 'login' });
    await expect(asked).rejects.toMatchObject({ name: 'AbortError' });
  });
});
