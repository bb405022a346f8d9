/*
 * Pins down what buildOperation makes of an operation id and its parameters, without sending
 * anything. One table compares the method and encoded path with the exact request line, and checks
 * that only a GET counts as a read. A second table gives the ids and paths that must be refused,
 * with their codes. The remaining cases cover the difference between an empty body and none, and a
 * decoder that takes an empty list but not a missing one.
 */
import { expect, it } from 'vitest';
import { buildOperation, type Operation, type OperationId } from './operations';

/**
 * The cast loosens the types so that one table can hold rows of many operations, and so that an id
 * outside the table of operations can be tried at all.
 */
const build = buildOperation as (id: string, params: object, body?: unknown) => Operation;

// The order of the query follows the template, not the parameters. The rows also fix two ways of
// encoding: in {?query} a space becomes + and ~ becomes %7E, while in a path segment the space
// becomes %20 and ~ stays. A lone surrogate is written as the replacement character.
it.each<[string, object, string]>([
  ['agentApi.listSessions', { limit: 50, workspace: 'all', cursor: '' }, 'GET /agent/sessions?limit=50&workspace=all'],
  ['agentApi.searchFiles', { query: "a b/ü~'漢\ud83d" }, 'GET /agent/files/search?query=a+b%2F%C3%BC%7E%27%E6%BC%A2%EF%BF%BD'],
  ['agentApi.getSession', { sessionId: "a b/ü~'" }, "GET /agent/sessions/a%20b%2F%C3%BC~'"],
  ['agentApi.getMessages', { sessionId: 's1' }, 'GET /agent/sessions/s1/messages?view=1'],
  ['agentApi.getArchiveMessages', { id: 's1', compactionId: 'c', opts: { limit: 9 } }, 'GET /agent/sessions/s1/archive/c/messages?limit=9'],
  ['agentApi.getReconcile', { id: 's1' }, 'GET /agent/sessions/s1/reconcile?mode=full'],
  ['agentApi.getProviderAccounts', { providerId: 'p', opts: { probe: false } }, 'GET /agent/providers/p/accounts?probe=0'],
  ['agentApi.getProviderAccounts', { providerId: 'p' }, 'GET /agent/providers/p/accounts'],
  [
    'pcRuntimeClient.readMobileBootstrap',
    { trackedIds: [] },
    'GET /agent/settings?profile=mobile-bootstrap-v1&workspace=all&trackedIds=%5B%5D',
  ],
  ['pcRuntimeClient.readMobileModels', { workspace: '' }, 'GET /agent/models?profile=mobile-catalog-v1'],
  [
    'pcRuntimeClient.readMobileSessions',
    { knownGlobalAuxVersion: '', limit: 20 },
    'GET /agent/sessions?profile=mobile-list-v1&workspace=all&limit=20&knownGlobalAuxVersion=',
  ],
  [
    'pcRuntimeClient.readMobileMessages',
    { sessionId: 's/1', knownGlobalAuxVersion: 'a', anchor: 'm' },
    'GET /agent/sessions/s%2F1/messages?profile=mobile-window-v1&workspace=all&knownGlobalAuxVersion=a&anchor=m',
  ],
  ['pcRuntimeClient.readWorkBatch', {}, 'GET /agent/sessions?profile=mobile-work-batch-v1&workspace=all&cursors=%7B%7D'],
  ['pcRuntimeClient.loadMessages', { sessionID: 's1', limit: 0 }, 'GET /agent/sessions/s1/messages?profile=mobile-slim&view=1'],
  ['pcRuntimeClient.getWorkspaceGit', { path: '' }, 'GET /agent/workspace/git'],
  ['pcRuntimeClient.getWorkspaceVcs', { path: '/home/../a b' }, 'GET /agent/workspace/vcs?path=%2Fhome%2F..%2Fa%20b'],
  ['pcRuntimeClient.callFriendsBridge', { path: 'chat/me', isGet: true }, 'GET /agent/frends/chat/me'],
  ['pcRuntimeClient.callDaemonProxy', { path: 'session/new', isGet: false }, 'POST /agent/sysapp/session/new'],
  ['pcRuntimeClient.appFavorites', { write: true }, 'POST /agent/ext/market/favorites'],
  ['pcRuntimeClient.browseAppSource', { id: 'a' }, 'GET /agent/ext/market/source/a?path=&offset=0'],
  [
    'pcRuntimeClient.fetchAssetChunk',
    { assetId: 'a', offset: 0, length: 9, ownerApp: 'o', reader: { appId: 'r', proof: 'p=', exp: '7' } },
    'GET /agent/asset/a?offset=0&length=9&ownerApp=o&readerApp=r&readerProof=p%3D&exp=7',
  ],
])('writes %s with %j', (id, params, request) => {
  const { method, encodedPath, replayClass } = build(id, params);
  expect(`${method} ${encodedPath}`).toBe(request);
  // Read from the method that was finally chosen, so the bridge call with isGet true is a read,
  // while the favorites with write true are not.
  expect(replayClass).toBe(method === 'GET' ? 'read' : 'never');
});

it('keeps a body that is empty, and none that was not given', () => {
  expect(build('agentApi.createSession', {}, '').body).toBe('');
  // Asks that the key itself is missing, which a body of undefined would not satisfy.
  expect(build('agentApi.createSession', {})).not.toHaveProperty('body');
});

// 'constructor' is a name that every plain object inherits, so a simple lookup would find
// something. The other rows hold dot segments, once percent-encoded in mixed case; in a query, as
// in the /home/../a b row above, dots are allowed.
it.each<[OperationId | 'constructor', object, string]>([
  ['constructor', {}, 'agent_operation_unsupported'],
  ['pcRuntimeClient.runExtCommand', { pluginId: '..' }, 'agent_path_unsafe'],
  ['agentApi.getSession', { sessionId: '.' }, 'agent_path_unsafe'],
  ['pcRuntimeClient.callDaemonProxy', { path: 'a/%2E%2e/settings', isGet: true }, 'agent_path_unsafe'],
])('refuses %s with %j', (id, params, code) => {
  expect(() => build(id, params)).toThrow(code);
});

it('takes a list that is empty, and no reply without one', () => {
  const { decode } = build('agentApi.getApiKeyPool', { providerId: 'p' });
  expect(decode({ keys: [] })).toEqual([]);
  // Text and null must end in the same error as an object without the list, and an object in place
  // of the list does not count as one.
  for (const reply of [{}, 'busy', null, { keys: {} }]) expect(() => decode(reply)).toThrow('list_missing');
});
