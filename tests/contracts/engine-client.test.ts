// Every method of the client, against a computer in the sandbox: what arrives there is compared with the table.
import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld } from '../../sandbox/world';
import type { PcRuntimeClient } from '../../src/features/control-plane/clients/pc-runtime-client';
import type { RuntimeConfig } from '../../src/features/control-plane/core/runtime-config';
import { createCallingPhone } from './calling-phone';

/**
 * The one method left out builds an address and sends nothing, so it has no request to compare;
 * the end of the test checks it by itself.
 */
type Method = Exclude<keyof PcRuntimeClient, 'assetUploadChunkBinaryUrl'>;
/**
 * The arguments are those after the configuration and the token. So the row for renameSession
 * calls it with (config, bearer, 's 1', 'B') and expects PATCH /agent/sessions/s%201, the
 * workspace header and the body {"title":"B"}. A row without a body expects an empty one and no
 * content type. An object is compared by its JSON text, so its keys must stand in the order in
 * which the client writes them; a string is compared as it is.
 */
type Row = readonly [method: Method, args: readonly unknown[], request: string, marks: string, body?: unknown];

/**
 * Sent as bytes, and found in the sandbox's log as the text RIFF, which is why the rows that use
 * it give their body as a string.
 */
const audio = new TextEncoder().encode('RIFF');
/**
 * Shared by the rows about models, some of which expect it nested under model and one of which
 * expects its two fields spread into the body.
 */
const model = { providerId: 'p', modelId: 'm' };
const workspace = '/Users/晓禾/lantern';
/**
 * The workspace above in percent form, each of its two Chinese characters as three UTF-8 bytes. It
 * serves for the query of one row and for the workspace header, since a header cannot carry such
 * characters as they are. If the folder changes, this has to change with it.
 */
const encoded = '%2FUsers%2F%E6%99%93%E7%A6%BE%2Flantern';

/** Marks: W with the workspace header, D never through the cloud. */
const rows: readonly Row[] = [
  ['listSessions', [], 'GET /agent/sessions?limit=50&workspace=all', ''],
  ['listSessionStatuses', [], 'GET /agent/sessions/status', 'W'],
  ['createSession', [''], 'POST /agent/sessions', 'W', { directory: workspace }],
  [
    'createSession',
    ['发票', { clientRequestId: 'cr_1', prepared: false, model, thinkingLevel: 'high' }],
    'POST /agent/sessions',
    'W',
    { directory: workspace, title: '发票', clientRequestId: 'cr_1', prepared: false, model, thinkingLevel: 'high' },
  ],
  ['renameSession', ['s 1', 'B'], 'PATCH /agent/sessions/s%201', 'W', { title: 'B' }],
  ['deleteSession', ['s1'], 'DELETE /agent/sessions/s1', 'W'],
  ['exportSessionHtml', ['s1'], 'GET /agent/sessions/s1/export', 'W'],
  ['getAgentSessionDetail', ['s1'], 'GET /agent/sessions/s1', 'W'],
  ['getSessionRuntimeCapabilities', ['s1'], 'GET /agent/sessions/s1/runtime-capabilities', 'W'],
  ['setSessionModel', ['s1', model, { sticky: true }], 'POST /agent/sessions/s1/model', 'W', { ...model, sticky: true }],
  [
    'setSessionThinkingLevel',
    ['s1', 'low', { sticky: true }],
    'POST /agent/sessions/s1/thinking-level',
    'W',
    { level: 'low', sticky: true },
  ],
  ['loadMessages', ['s1', { limit: 20, cursor: 'c' }], 'GET /agent/sessions/s1/messages?profile=mobile-slim&view=1&limit=20&cursor=c', 'W'],
  ['loadArchiveMessages', ['s1', 'k', { limit: 9 }], 'GET /agent/sessions/s1/archive/k/messages?limit=9', 'W'],
  [
    'sendPromptRich',
    ['s1', 'go', { clientRequestId: 'cr_2', model, thinkingLevel: '', queue: 'steer' }],
    'POST /agent/sessions/s1/prompt',
    'W',
    { sessionID: 's1', directory: workspace, text: 'go', projectionVersion: 1, clientRequestId: 'cr_2', model, queue: 'steer' },
  ],
  [
    'sendPromptRich',
    ['s1', 'go', { attachments: [{ stagingRef: `relay:staging:${'a'.repeat(24)}` }] }],
    'POST /agent/sessions/s1/prompt',
    'W',
    { sessionID: 's1', directory: workspace, text: 'go', projectionVersion: 1, attachments: [{ stagingRef: `staging:${'a'.repeat(24)}` }] },
  ],
  ['abortPrompt', ['s1'], 'POST /agent/sessions/s1/abort', 'W'],
  [
    'abortPrompt',
    ['s1', 'a2', 'a1', 0],
    'POST /agent/sessions/s1/abort',
    'W',
    { stopActionId: 'a2', afterStopActionId: 'a1', ownerEpoch: 0 },
  ],
  ['abortSubagent', ['s1', 'x'], 'POST /agent/sessions/s1/subagents/x/abort', 'W'],
  ['deleteQueuedMessage', ['s1', 'm1'], 'DELETE /agent/sessions/s1/queue/m1', 'W'],
  ['drainQueuedMessages', ['s1'], 'POST /agent/sessions/s1/queue/drain', 'W'],
  ['loadQueueSnapshot', ['s1'], 'GET /agent/sessions/s1/queue', 'W'],
  ['listSessionTodos', ['s 1'], 'GET /agent/todos?sessionId=s%201', 'W'],
  [
    'openHistoryAttachment',
    ['a', 'read', undefined, 5],
    'POST /agent/mobile/history-attachment',
    '',
    { assetId: 'a', action: 'read', offset: 5 },
  ],

  ['listPendingPermissions', [], 'GET /agent/permissions', 'W'],
  ['listPendingQuestions', [], 'GET /agent/questions', 'W'],
  ['replyPermission', ['r', 'once'], 'POST /agent/permissions/r', 'W', { decision: 'allow' }],
  ['replyPermission', ['r', 'reject'], 'POST /agent/permissions/r', 'W', { decision: 'deny' }],
  ['replyPermission', ['r', 'session'], 'POST /agent/permissions/r', 'W', { decision: 'session' }],
  ['replyQuestion', ['r', [['a'], []]], 'POST /agent/questions/r', 'W', { answer: 'a' }],
  ['replyQuestion', ['r', [['a'], ['b']]], 'POST /agent/questions/r', 'W', { answer: ['a', 'b'] }],
  ['replyQuestion', ['r', [[]]], 'POST /agent/questions/r', 'W', { answer: [] }],
  ['replyNativeAsk', ['r', { field: 1 }], 'POST /agent/questions/r', 'W', { answer: { field: 1 } }],
  ['rejectQuestion', ['r'], 'POST /agent/questions/r', 'W', { answer: null }],

  ['getWorkspace', [], 'GET /agent/workspace', 'W'],
  ['setWorkspace', ['/b'], 'POST /agent/workspace', 'W', { path: '/b' }],
  ['patchWorkspaceMeta', ['/b', { pinned: 7 }], 'PATCH /agent/workspace/meta', 'W', { path: '/b', pinned: 7 }],
  ['getWorkspaceGit', ['/a b'], 'GET /agent/workspace/git?path=%2Fa%20b', 'W'],
  ['getWorkspaceVcs', [''], 'GET /agent/workspace/vcs', 'W'],
  ['createWorkspaceDir', ['/b/c'], 'POST /agent/workspace/mkdir', 'W', { path: '/b/c' }],
  ['listFsDirs', [''], 'GET /agent/fs/list?path=', 'W'],
  ['getWorkspaceHomeDefault', [workspace], `GET /agent/sysapp/model-selection/workspace?workspace=${encoded}`, 'W'],
  [
    'putWorkspaceHomeDefault',
    [workspace, { model, thinkingLevel: null, revision: 3 }],
    'PUT /agent/sysapp/model-selection/workspace',
    'WD',
    { workspace, model, thinkingLevel: null, baseRevision: 3 },
  ],

  ['listAgentProviders', [], 'GET /agent/providers', 'W'],
  ['listAgentModels', [], 'GET /agent/models', 'W'],
  ['addCustomProvider', [{ name: 'Own' }], 'POST /agent/providers/custom', 'W', { name: 'Own' }],
  ['refreshCustomProviderModels', ['p'], 'POST /agent/providers/p/models-refresh', 'W', {}],
  ['getCustomProviderModelSelection', ['p'], 'GET /agent/providers/p/model-selection', 'W'],
  ['setCustomProviderModelSelected', ['p', 'm', false], 'PUT /agent/providers/p/model-selection', 'W', { modelId: 'm', selected: false }],
  ['disconnectCustomProvider', ['p'], 'POST /agent/providers/p/disconnect', 'W', {}],
  ['getProviderAccounts', ['p'], 'GET /agent/providers/p/accounts', 'W'],
  ['disconnectProviderAccount', ['p', 'c'], 'POST /agent/providers/p/accounts/c/disconnect', 'W'],
  ['setActiveProviderAccount', ['p', 'c'], 'POST /agent/providers/p/accounts/c/activate', 'W'],
  ['enableProviderAccount', ['p', 'c'], 'POST /agent/providers/p/accounts/c/enable', 'W'],
  ['getApiKeyPool', ['p'], 'GET /agent/providers/p/apikey-pool', 'W'],
  ['addApiKey', ['p', { key: 'k' }], 'POST /agent/providers/p/apikey-pool', 'W', { key: 'k' }],
  ['activateApiKey', ['p', 'k'], 'POST /agent/providers/p/apikey-pool/k/activate', 'W'],
  ['removeApiKey', ['p', 'k'], 'DELETE /agent/providers/p/apikey-pool/k', 'W'],
  ['renameApiKey', ['p', 'k', 'L'], 'PATCH /agent/providers/p/apikey-pool/k', 'W', { label: 'L' }],
  ['getAgentSettings', [], 'GET /agent/settings', 'W'],
  ['putAgentSettings', [{ sounds: true }], 'PUT /agent/settings', 'W', { sounds: true }],
  ['putToolGroupStyle', ['compact'], 'PUT /agent/settings/display-style', 'W', { style: 'compact' }],
  ['getAgentUsageStats', ['7d'], 'GET /agent/usage/stats?range=7d', 'W'],
  ['syncAgentUsageNow', [], 'POST /agent/usage/sync-now', 'W'],

  ['asr', [audio, 'audio/wav'], 'POST /agent/asr', 'W audio/wav', 'RIFF'],
  ['listTimers', [], 'GET /agent/timers', 'W'],
  ['getTimerDetail', ['t'], 'GET /agent/timers/t', 'W'],
  ['getPowerMode', [], 'GET /agent/power-mode', 'W'],
  ['setPowerMode', ['awake'], 'PUT /agent/power-mode', 'W', { mode: 'awake' }],
  ['getSseEgress', [], 'GET /agent/diag/sse-egress', 'W'],
  ['resetSseEgress', [], 'POST /agent/diag/sse-egress/reset', 'W'],
  ['sendMobileDiag', ['{"a":1}'], 'POST /agent/diag/mobile', 'D', { a: 1 }],
  ['diagMetrics', [], 'GET /agent/diag/metrics', 'D'],

  ['readMobileBootstrap', [{ sinceSeq: 0 }], 'GET /agent/settings?profile=mobile-bootstrap-v1&workspace=all&sinceSeq=0', ''],
  ['readMobileModels', [], 'GET /agent/models?profile=mobile-catalog-v1&workspace=all', ''],
  ['readMobileProviders', [{ knownVersion: 'v' }], 'GET /agent/providers?profile=mobile-catalog-v1&workspace=all&knownVersion=v', ''],
  ['readMobileSessions', [{ limit: 9 }], 'GET /agent/sessions?profile=mobile-list-v1&workspace=all&limit=9', ''],
  ['readMobileMessages', ['s1', { limit: 9 }], 'GET /agent/sessions/s1/messages?profile=mobile-window-v1&workspace=all&limit=9', ''],
  ['readWorkBatch', [], 'GET /agent/sessions?profile=mobile-work-batch-v1&workspace=all&cursors=%7B%7D', ''],

  ['listDevices', [], 'GET /api/v1/mobile/devices', ''],
  ['connectDevice', [], 'POST /api/v1/mobile/devices/pc-studio/connect', ''],
  [
    'uploadStaging',
    ['text', 'a b.txt', 'text/plain'],
    'POST /api/v1/mobile/devices/pc-studio/staging',
    'text/plain x-staging-name=a%20b.txt',
    'text',
  ],
  [
    'uploadStaging',
    [audio, '', 'image/jpeg', { batchId: 'b1' }],
    'POST /api/v1/mobile/devices/pc-studio/staging',
    'image/jpeg x-staging-name=attachment x-orvo-client-capability=s5-batch-v1 x-orvo-relay-mode=https-fallback x-orvo-s5-batch-id=b1',
    'RIFF',
  ],
  ['callDaemonProxy', ['agent/status/a1', { x: 1 }], 'GET /agent/sysapp/agent/status/a1', 'WD'],
  ['callDaemonProxy', ['agent/send', { x: 1 }], 'POST /agent/sysapp/agent/send', 'WD', { x: 1 }],
  ['callFriendsBridge', ['chat/me', '7'], 'GET /agent/frends/chat/me', 'W x-orvo-friend-owner=7'],
  ['callFriendsBridge', ['chat/send', '7'], 'POST /agent/frends/chat/send', 'W x-orvo-friend-owner=7', {}],

  ['listExt', [], 'GET /agent/ext/list', ''],
  ['getExt', ['a/b'], 'GET /agent/ext/list?id=a%2Fb', ''],
  ['fetchExtBundle', ['a'], 'GET /agent/ext/a/bundle', ''],
  ['fetchExtIcon', ['a'], 'GET /agent/ext/a/icon?format=json', 'accept=application/json'],
  ['extDataVersion', ['a'], 'GET /agent/ext/a/data-version', ''],
  ['runExtCommand', ['a', 'sync', { all: true }], 'POST /agent/ext/a/run', 'D', { command: 'sync', flags: { all: true } }],
  ['runExtCommand', ['a', 'list', {}, ['list']], 'POST /agent/ext/a/relay-read', '', { command: 'list', flags: {} }],
  ['marketSearch', ['a b'], 'GET /agent/ext/market/search?q=a%20b', 'D'],
  ['marketDetail', ['a'], 'GET /agent/ext/market/detail/a', 'D'],
  ['marketDiscover', [], 'GET /agent/ext/market/discover', 'D'],
  ['marketList', [], 'GET /agent/ext/market/list', 'D'],
  ['marketInstall', ['a'], 'POST /agent/ext/market/install', 'D', { id: 'a' }],
  ['appFavorites', ['7'], 'GET /agent/ext/market/favorites', 'D'],
  ['appFavorites', ['7', [{ add: 'a' }]], 'POST /agent/ext/market/favorites', 'D', { expectedUserId: '7', commands: [{ add: 'a' }] }],
  ['browseAppSource', ['a'], 'GET /agent/ext/market/source/a?path=&offset=0', 'D'],
  ['appReviews', ['a'], 'GET /agent/ext/market/a/ratings', 'D'],
  ['submitAppReview', ['a', 5, '好'], 'POST /agent/ext/market/a/rate', 'D', { score: 5, comment: '好' }],

  ['mintAssetUrl', ['x', 'a'], 'POST /agent/asset/url', 'D', { assetId: 'x', ownerApp: 'a' }],
  ['appAssetContext', ['a', 'ref'], 'POST /agent/asset/app-context', 'D', { appId: 'a', stagingRef: 'ref' }],
  ['appAssetReadUrl', ['a', 'x'], 'POST /agent/asset/app-context', 'D', { appId: 'a', assetId: 'x', purpose: 'read' }],
  [
    'fetchAppAssetChunk',
    ['a', 'x', 0, 9, { url: '/asset/x?readerApp=a&readerProof=p%2B&exp=7' }],
    'GET /agent/asset/x?offset=0&length=9&readerApp=a&readerProof=p%2B&exp=7',
    'D',
  ],
  ['fetchAppAssetChunk', ['a', 'x', 0, 9, { url: '/asset/x?readerApp=a&readerProof=p' }], 'GET /agent/asset/x?offset=0&length=9', 'D'],
  ['appAssetPromote', ['a', 'ref', 'g'], 'POST /agent/asset/app-promote', 'D', { appId: 'a', stagingRef: 'ref', grant: 'g' }],
  ['fetchAssetChunk', ['x', 0, 9, 'a'], 'GET /agent/asset/x?offset=0&length=9&ownerApp=a', 'D'],
  ['assetUploadInit', ['n', 'text/plain', 4], 'POST /agent/asset/upload/init', 'D', { name: 'n', mime: 'text/plain', size: 4 }],
  ['assetUploadChunk', ['u', 0, 'QQ=='], 'POST /agent/asset/upload/chunk', 'D', { uploadId: 'u', offset: 0, chunkBase64: 'QQ==' }],
  ['assetUploadStatus', ['u'], 'GET /agent/asset/u', 'D'],
  ['assetUploadComplete', ['u'], 'POST /agent/asset/upload/complete', 'D', { uploadId: 'u', promote: false }],
];

/**
 * Sets up one world, one signed-in phone and the helper that performs a row. All rows share them,
 * so the login happens only once.
 */
async function start() {
  // The world and the phone get the same clock, so the two sides agree on the time.
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(7), chores: 0 });
  const phone = createCallingPhone({ ...world, clock });
  const token = await phone.signIn();
  // Performs one row and reports both sides of it: how the call failed, if it did, and the request
  // that the sandbox logged.
  const call = async (config: RuntimeConfig, bearer: string, [method, args]: Row) => {
    // The log is emptied before every call, so the first entry found belongs to this row.
    // Otherwise requests of earlier rows, or of the sign-in, would be taken for it.
    world.log.clear();
    // The methods take different parameters, so the cast gives them one common shape. The compiler
    // therefore does not check a row's arguments against its method; a wrong one shows only when
    // the test runs. The method is also called apart from the client object, so none of them may
    // depend on this.
    const run = phone.client[method] as (config: RuntimeConfig, token: string, ...rest: readonly unknown[]) => Promise<unknown>;
    // Turns a rejection into a value. Success gives undefined, and an error does not end the loop
    // over the rows.
    const failure = await run(config, bearer, ...args).then(
      () => undefined,
      (error: unknown) => error,
    );
    const door = config.lanBaseUrl === undefined ? 'tunnel' : 'lan';
    // Looks first at the door that fits the road, then at the cloud server's own. The second is
    // for rows such as listDevices, whose path under /api/v1/mobile is answered by the server and
    // not by a computer. If neither has an entry, arrived is undefined: nothing was sent.
    return { failure, arrived: world.log.find({ door })[0] ?? world.log.find({ door: 'server' })[0] };
  };
  return { call, phone, token, world };
}

/**
 * An error with a code is reduced to it, such as direct_only_unavailable. Any other is passed on
 * whole, so that the failed comparison shows what really happened.
 */
const codeOf = (error: unknown) => (error instanceof Error && 'code' in error ? error.code : error);

/** The headers that the marks of a row name. */
function headersOf(marks: string, body: unknown, bearer: string): Readonly<Record<string, string>> {
  // Empty marks split into one empty word, which matches nothing below. Such a row expects the
  // authorization header and, if it has a body, application/json.
  const words = marks.split(' ');
  // A word with an equals sign is a header and its value: x-staging-name=a%20b.txt becomes the
  // pair x-staging-name and a%20b.txt. The value itself must hold no second equals sign, because
  // what follows it would be dropped.
  const named = words.flatMap((word) => (word.includes('=') ? [word.split('=') as [string, string]] : []));
  // A word with a slash and no equals sign is the content type, like audio/wav in "W audio/wav".
  // The second condition keeps accept=application/json from being taken for one.
  const type = words.find((word) => word.includes('/') && !word.includes('='));
  // Together with the comparison in the test this is the full list of headers: one that is missing
  // and one too many both fail. A W counts only as the first letter of the marks. For "text/plain
  // x-staging-name=a%20b.txt" with a body, the result is authorization, the content type
  // text/plain and the staging name, with no workspace.
  return {
    authorization: `Bearer ${bearer}`,
    ...(body === undefined ? {} : { 'content-type': type ?? 'application/json' }),
    ...(marks.startsWith('W') ? { 'x-fenn-workspace': encoded } : {}),
    ...Object.fromEntries(named),
  };
}

// Performs each row twice, once per road, and compares request line, headers and body with the
// table. What the computer answers is not judged: if the request arrived, a failure of the call
// afterwards is ignored, so rows may name sessions and providers that need not exist.
it('sends every call as the computer expects it, through the tunnel and over the local network', async () => {
  const { call, phone, token, world } = await start();
  // Needs the token from the sign-in, because the ticket is asked for over the cloud. The address
  // is that of the same computer that the tunnel leads to.
  const lan = await phone.joinLan(token, world.computer('pc-studio').home.origin);
  // Each road has its own bearer: the access token for the tunnel, the ticket for the local
  // network. The authorization header is expected to carry whichever was passed in.
  const roads = [
    { config: phone.config, bearer: token },
    { config: lan.config, bearer: lan.ticket },
  ];
  // Strictly one after the other, since each call empties the log they share. Several rows come in
  // pairs that differ in their arguments and so pin down a choice in the client: runExtCommand
  // with 'list' among its last argument goes to relay-read and may use the tunnel, while without
  // that argument it goes to run and may not.
  for (const row of rows) {
    const [method, , request, marks, body] = row;
    for (const { config, bearer } of roads) {
      const { failure, arrived } = await call(config, bearer, row);
      // True only for a D row on the tunnel. The D must come first or right after a W, so "WD" and
      // "D" count, while "W audio/wav" does not.
      const refused = config.lanBaseUrl === undefined && /^W?D/.test(marks);
      // The three kinds of body as text: none becomes an empty string, a string stays as it is,
      // and an object becomes its JSON.
      const text = body === undefined || typeof body === 'string' ? (body ?? '') : JSON.stringify(body);
      // A refused call has only its code to show, because the client must turn it down before
      // anything leaves the phone.
      const expected = refused ? ['direct_only_unavailable'] : [request, headersOf(marks, body, bearer), text];
      // Stays undefined when nothing arrived, and the next line then compares the failure's code
      // instead. A D row that did get through the tunnel gives a request here where a code is
      // expected, and so fails.
      const sent = arrived && [`${arrived.method} ${arrived.path}`, arrived.headers, arrived.body];
      // The method's name stands at the front of both sides only so that a failed comparison says
      // which row it was.
      expect([method, ...(sent ?? [codeOf(failure)])]).toEqual([method, ...expected]);
    }
  }
  const called = new Set<string>(rows.map(([method]) => method));
  // Keeps the table complete: a method added to the client without a row turns up in this list and
  // fails the test. The address builder is the one exception allowed.
  expect(Object.keys(phone.client).filter((method) => !called.has(method))).toEqual(['assetUploadChunkBinaryUrl']);
  // The upload id is escaped, so 'u 1' becomes u%201, and the address starts from the local
  // network's base, which the tunnel configuration does not have.
  expect(phone.client.assetUploadChunkBinaryUrl(lan.config, 'u 1', 9)).toBe(
    `${lan.config.lanBaseUrl}/agent/asset/upload/chunk?uploadId=u%201&offset=9`,
  );
});
