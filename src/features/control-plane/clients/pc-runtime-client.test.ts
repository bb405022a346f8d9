import { expect, it } from 'vitest';
import { wait } from '../../../../lib/clock';
import { createManualClock } from '../../../../lib/manual-clock';
import { createCallingPhone } from '../../../../tests/contracts/calling-phone';
import { createMemoryHttp, type MemoryReply } from '../../../platform/http/memory';
import type { PcRuntimeClient } from './pc-runtime-client';

const settings = { accountBaseUrl: 'https://account.test', serverBaseUrl: 'https://server.test' };
const LAN = 'http://10.0.0.2:4040';

/** A phone beside its computer; `answer` speaks for the computer. */
function start(answer: (url: URL) => MemoryReply, delayMs = 0) {
  const clock = createManualClock();
  const asked: string[] = [];
  const http = createMemoryHttp(async ({ url, signal }) => {
    asked.push(url.slice(url.indexOf('/agent')));
    if (delayMs > 0) await wait(clock, delayMs, signal);
    return answer(new URL(url));
  });
  const phone = createCallingPhone({ http, clock, settings });
  phone.transports.registerLanTransportHandler({ currentLanBaseUrl: () => LAN, renew: () => Promise.resolve(null) });
  return { ...phone, asked, clock, atHome: { ...phone.config, lanBaseUrl: LAN } };
}

const session = (id: string) => ({ id, title: '', directory: '/a', time: { created: 1, updated: 1 } });
const page = (id: string, nextCursor?: string) => ({ body: JSON.stringify({ sessions: [session(id)], nextCursor }) });

it('reads the session list to its end, within one time limit and for one owner', async () => {
  const next: Record<string, MemoryReply> = { first: page('a', 'c1'), c1: page('b', 'c2'), c2: page('c') };
  const { atHome, asked, client, clock, rotateReadEpoch } = start((url) => next[url.searchParams.get('cursor') ?? 'first'] ?? {}, 2000);
  const list = async () => {
    asked.length = 0;
    const ids = client.listSessions(atHome, 'A').then(
      ({ sessions }) => sessions.map(({ id }) => id).join(''),
      (error: Error) => error.message,
    );
    await clock.advance(6000);
    return [await ids, asked.length];
  };
  expect(await list()).toEqual(['request_timeout', 3]);
  next['c1'] = page('b');
  expect(await list()).toEqual(['ab', 2]);
  next['c1'] = page('b', '');
  expect(await list()).toEqual(['ab', 2]);
  next['c1'] = page('b', 'c1');
  expect(await list()).toEqual(['session_list_cursor_loop', 2]);
  clock.schedule(rotateReadEpoch, 2500);
  expect(await list()).toEqual(['request_aborted', 2]);
  expect(clock.pending()).toBe(0);
});

type Method = Exclude<keyof PcRuntimeClient, 'assetUploadChunkBinaryUrl'>;
const model = { providerId: 'p', modelId: 'm' };
const relayed = ['a', 'list', {}, ['list']];

it.each<[method: Method, args: readonly unknown[], reply: unknown, result: unknown]>([
  [
    'listSessionTodos',
    ['s'],
    { todos: [{ title: ' a ', content: 'b' }, { content: 'c', status: 'done' }, 7] },
    [
      { content: 'a', status: 'pending' },
      { content: 'c', status: 'done' },
      { content: '', status: 'pending' },
    ],
  ],
  ['listPendingQuestions', [], { requests: null }, []],
  ['getWorkspace', [], { current: '/a', recents: 7, meta: null }, { current: '/a', recents: [], meta: {} }],
  ['getWorkspaceHomeDefault', ['/a'], { ok: true, default: null }, null],
  ['getWorkspaceHomeDefault', ['/a'], { ok: true }, new Error('工作区默认配置读取失败')],
  ['getWorkspaceHomeDefault', ['/a'], '<html>', new Error('工作区默认配置响应格式错误，请重试')],
  ['putWorkspaceHomeDefault', ['/a', { model, thinkingLevel: null, revision: 1 }], { ok: true }, new Error('工作区默认配置未保存')],
  ['marketList', [], { data: { total: 12, page: 'x' } }, { ok: false, total: '12', page: 0, limit: 0, items: [] }],
  ['marketDetail', ['a'], { ok: true, data: { id: 'b' } }, new Error('未找到该应用')],
  ['marketDetail', ['a'], { ok: false, error: '已下架' }, new Error('已下架')],
  ['marketInstall', ['a'], { ok: true }, { ok: true, id: 'a', version: '', source: '' }],
  ['appFavorites', ['7'], {}, new Error('收藏同步失败')],
  ['appAssetReadUrl', ['a', 'x'], { ok: true, url: '' }, new Error('asset_reader_context_unavailable')],
  ['assetUploadStatus', ['u'], 404, null],
  ['runExtCommand', relayed, { rows: 3 }, { rows: 3 }],
  ['runExtCommand', relayed, 404, new Error('当前服务器或电脑暂不支持应用备用通道，请等待直连恢复')],
  ['runExtCommand', relayed, { rows: 'x'.repeat(262_144) }, new Error('mobile.control_too_large')],
])('%s with %j makes of an answer what the app needs', async (method, args, reply, result) => {
  const answer = typeof reply === 'number' ? { status: reply } : { body: typeof reply === 'string' ? reply : JSON.stringify(reply) };
  const { atHome, client } = start(() => answer);
  const call = client[method] as (...args: readonly unknown[]) => Promise<unknown>;
  const outcome = await call(atHome, 'A', ...args).catch((error: unknown) => (error instanceof Error ? new Error(error.message) : error));
  expect(outcome).toEqual(result);
});

it('sends no relayed command that is too large', async () => {
  const { atHome, client, asked } = start(() => ({ body: '{}' }));
  const run = (text: string) => client.runExtCommand(atHome, 'A', 'a', 'list', { text }, ['list']);
  const room = 16_384 - JSON.stringify({ command: 'list', flags: { text: '' } }).length;
  await run('x'.repeat(room));
  await expect(run('x'.repeat(room + 1))).rejects.toThrow('mobile.control_too_large');
  expect(asked).toEqual(['/agent/ext/a/relay-read']);
});
