import { expect, it } from 'vitest';
import { abortError, codedError } from '../../../../lib/coded-error';
import { startJob } from '../../../../lib/job';
import { fieldsOf, type JsonRecord, parseJson } from '../../../../lib/json';
import { openCore } from '../../../../tests/core';
import { DirectOnlyUnavailableError, OrvoRequestError } from '../../control-plane/clients/model/request-errors';
import type { PageDocument } from '../open/page-document';
import type { BridgeHost } from './calls';
import { createDispatch } from './dispatch';

const REF = 'a'.repeat(64);
const ALL = ['album', 'camera', 'file', 'microphone', 'storage', 'storage-file', 'app-launch'];

/** An app that asks; whoever answers notes what reached it. */
function openBridge(capabilities: readonly string[], answer: (name: string, args: readonly unknown[]) => unknown = () => null) {
  const reached: (readonly unknown[])[] = [];
  const life = { isOver: false, isInFront: true };
  const noting = (service: string) =>
    new Proxy(
      {},
      {
        get:
          (_, method: string) =>
          async (...args: readonly unknown[]) => {
            await Promise.resolve();
            reached.push([`${service}.${method}`, ...args]);
            return answer(`${service}.${method}`, args);
          },
      },
    );
  const app = {
    id: 'echo',
    about: () => ({ mobileCapabilities: capabilities }),
    working: () => ({ ...startJob(() => !life.isOver, 'app_not_installed'), signal: new AbortController().signal }),
    isInFront: () => life.isInFront,
    setSelectionMenu: (entries: unknown) => reached.push(['menu', entries]),
    takeMail: () => Promise.resolve([{ id: '1', intent: { type: 'greeting' } }]),
  };
  const services = ['computer', 'files', 'data', 'recorder', 'pickers', 'links', 'clipboard', 'sharing', 'appLinks'];
  const who = {
    app,
    openApp: () => Promise.resolve(false),
    now: () => 5,
    ...Object.fromEntries(services.map((name) => [name, noting(name)])),
  };
  const dispatch = createDispatch(openCore().core, who as unknown as BridgeHost);
  return {
    reached,
    life,
    async ask(method: string, params: JsonRecord = {}): Promise<JsonRecord> {
      let reply = '';
      const run = (script: string) => {
        const [id, json, document] = parseJson(`[${/^window\.__orvoMobileRespond\((.*)\)$/s.exec(script)?.[1] ?? ''}]`) as string[];
        expect([id, document, script.includes('<')]).toEqual([7, 'doc', false]);
        reply = json ?? '';
      };
      await dispatch({ method, params, id: 7, documentId: 'doc' }, { number: 3, run } as PageDocument);
      return fieldsOf(parseJson(reply));
    },
  };
}

it('does nothing for an app that has not declared it, and knows no other calls', async () => {
  const { ask, reached } = openBridge([]);
  const undeclared: readonly [string, JsonRecord?][] = [
    ['pickImage', { source: 'camera' }],
    ['pickImage'],
    ['pickFile'],
    ['recordStart'],
    ['recordStop'],
    ['fileProbe', { ref: REF }],
    ['fileOpen', { ref: REF }],
    ['fileShare', { ref: REF }],
    ['filePut', { dataBase64: 'aGk=' }],
    ['storageGet', { key: 'a' }],
    ['storageSet', { key: 'a', value: 'b' }],
    ['storageDelete', { key: 'a' }],
    ['storageKeys'],
    ['openApp', { appId: 'links' }],
    ['appLink', { operation: 'open', args: { href: 'orvo-app://links' } }],
    ['constructor'],
    ['__proto__'],
    ['toString'],
    ['pageChange'],
  ];
  for (const [method, params] of undeclared) expect(await ask(method, params)).toEqual({ ok: false, code: 'not_available_on_mobile' });
  expect(reached).toEqual([]);
  expect(await ask('appLink', { operation: 'open', args: { href: 'orvo-app://echo' } })).toEqual({ ok: true, result: null });
});

it('refuses a question that is not right before anybody is asked', async () => {
  const { ask, reached } = openBridge(ALL);
  const entry = { key: 'orvoSelection_doc_1_a', label: 'A' };
  const wrong: readonly [string, JsonRecord, string][] = [
    ['callCommand', { command: '' }, 'rpc_bad_command'],
    ['callDaemon', { path: 'agent/status/../../ext/other/run' }, 'rpc_bad_params'],
    ['callDaemon', { path: '../ext/other/run' }, 'rpc_bad_params'],
    ['fileOpen', { ref: `../${REF}` }, 'rpc_bad_params'],
    ['assetUrl', { ref: REF.toUpperCase() }, 'rpc_bad_params'],
    ['assetUrl', { ref: `ht_${'a'.repeat(32)}` }, 'rpc_bad_params'],
    ['fileShare', { ref: `ht_${'a'.repeat(32)}` }, 'rpc_bad_params'],
    ['filePut', { uri: '/~file/x' }, 'rpc_bad_params'],
    ['filePut', { dataBase64: '%%' }, 'rpc_bad_params'],
    ['saveAndShare', { dataBase64: 'A'.repeat(27_962_032) }, 'too_large'],
    ['storageSet', { key: 'a', value: 7 }, 'storage_bad_value'],
    ['openURL', { url: 'javascript:alert(1)' }, 'invalid_url'],
    ['openURL', { url: 'intent://scan' }, 'invalid_url'],
    ['copyText', { text: 'x'.repeat(1_048_577) }, 'too_large'],
    ['appLink', { operation: 'open', args: { href: 'https://x' } }, 'invalid_app_link'],
    ['setSelectionMenu', { items: [entry, entry] }, 'rpc_bad_params'],
    ['setSelectionMenu', { items: [{ ...entry, key: 'orvoSelection_other_1_a' }] }, 'rpc_bad_params'],
    ['openApp', { appId: 'nobody' }, 'app_not_installed'],
  ];
  for (const [method, params, code] of wrong) expect(await ask(method, params)).toMatchObject({ ok: false, code });
  expect(reached).toEqual([]);
});

it('asks the computer in the name of the app that calls', async () => {
  const { ask, reached } = openBridge([]);
  for (const path of ['agent/send', 'session/create', 'friends/invite', 'friends/update-card'])
    await ask('callDaemon', { path, body: { pluginId: 'other', text: 'hi' } });
  expect(reached.map(([, , body]) => body)).toEqual(Array.from({ length: 4 }, () => ({ pluginId: 'echo', text: 'hi' })));
});

it('hands over an answer of two MiB, and no more', async () => {
  const size = { now: 2_097_150 };
  const { ask } = openBridge([], () => 'x'.repeat(size.now));
  expect(await ask('callCommand', { command: 'list' })).toMatchObject({ ok: true });
  size.now++;
  expect(await ask('callCommand', { command: 'list' })).toMatchObject({ ok: false, code: 'payload_too_large' });
});

it.each<[string, Error, JsonRecord]>([
  ['callCommand', new DirectOnlyUnavailableError('no road'), { code: 'not_available_on_relay', error: 'no road', notSubmitted: true }],
  ['callCommand', codedError('request_timeout'), { code: 'rpc_error', error: 'request_timeout' }],
  ['callCommand', new OrvoRequestError(502, '<html>'), { code: 'http_502', httpStatus: 502, status: 502, error: '请求失败：502' }],
  [
    'callCommand',
    new OrvoRequestError(
      503,
      '{"status":"acceptance_unknown","recoverable":true,"clientRequestId":"c","error":{"code":"busy","message":"later"}}',
    ),
    {
      httpStatus: 503,
      status: 'acceptance_unknown',
      code: 'busy',
      error: 'later',
      clientRequestId: 'c',
      queued: null,
      position: null,
      recoverable: true,
    },
  ],
  ['storageGet', codedError('storage_quota'), { code: 'storage_quota', error: 'storage_quota' }],
  ['storageGet', new TypeError('x'), { code: 'storage_error', error: 'x' }],
  ['storageGet', abortError('app_not_installed'), { code: 'app_not_installed' }],
])('says why %s came to nothing: %s', async (method, failure, reply) => {
  const { ask } = openBridge(ALL, () => {
    throw failure;
  });
  expect(await ask(method, { command: 'list', key: 'a' })).toEqual({ ok: false, ...reply });
});

it('answers nothing to an app that the computer has lost meanwhile, even if it is back', async () => {
  const { ask, life } = openBridge([], () => {
    life.isOver = true;
    return 'secret';
  });
  expect(await ask('callCommand', { command: 'list' })).toEqual({ ok: false, code: 'app_not_installed' });
});

it('comes before its user, and acts for them towards others, only while it is in front', async () => {
  const { ask, life, reached } = openBridge(ALL);
  life.isInFront = false;
  const calls: readonly [string, JsonRecord?][] = [
    ['appLink', { operation: 'open', args: { href: 'orvo-app://echo' } }],
    ['openApp', { appId: 'echo' }],
    ['openURL', { url: 'https://example.com' }],
    ['copyText', { text: 'a' }],
    ['pickImage'],
    ['pickFile'],
    ['recordStart'],
    ['fileShare', { ref: REF }],
    ['saveAndShare', { assetRef: REF }],
    ['callDaemon', { path: 'open', body: { path: 'a.csv' } }],
    ['callDaemon', { path: 'friends/invite' }],
    ['callDaemon', { path: 'friends/update-card' }],
  ];
  for (const [method, params] of calls) expect(await ask(method, params)).toEqual({ ok: false, code: 'bad_state' });
  expect(reached).toEqual([]);
  expect(await ask('storageGet', { key: 'a' })).toEqual({ ok: true, value: null });
  expect(await ask('callDaemon', { path: 'agent/send' })).toEqual({ ok: true, result: null });
});

it('hands pictures over as small JPEGs, those that are still large by way of the computer', async () => {
  const picture = (name: string, size: number) => ({ uri: name, name, mime: 'image/heic', size, width: 4000, height: 3000 });
  const { ask, reached } = openBridge(ALL, (name, [file, options]) => {
    const { size = 0, uri = '' } = fieldsOf(file) as { readonly size?: number; readonly uri?: string };
    const { longEdge } = fieldsOf(options);
    if (name === 'pickers.pictures') return [picture('海.边.HEIC', 9_000_000), picture('', 90_000)];
    if (name === 'pickers.toJpeg') return { uri: `${uri}*`, mime: 'image/jpeg', size: longEdge === 256 ? 3 : Math.round(size / 60) };
    if (name === 'pickers.bytes') return new Uint8Array(3);
    return name === 'files.uploadPicked' ? { stagingRef: 'staging:1', name: fieldsOf(file)['name'] } : null;
  });
  expect(await ask('pickImage')).toEqual({
    ok: true,
    files: [
      { stagingRef: 'staging:1', name: '海.边.jpg', thumbDataUrl: 'data:image/jpeg;base64,AAAA' },
      { name: 'photo-5.jpg', mime: 'image/jpeg', dataBase64: 'AAAA' },
    ],
  });
  const discarded = reached.flatMap(([name, file]) => (name === 'pickers.discard' ? [fieldsOf(file)['uri']] : []));
  expect(new Set(discarded)).toEqual(new Set(['海.边.HEIC', '', '海.边.HEIC*', '*', '海.边.HEIC**']));
});

it('does a few hundred things at once for an app, and no more', async () => {
  const { ask, reached } = openBridge(ALL);
  await Promise.all(Array.from({ length: 10_000 }, () => ask('callCommand', { command: 'list' })));
  expect(reached).toHaveLength(256);
  expect(await ask('callCommand', { command: 'list' })).toEqual({ ok: true, result: null });
});
