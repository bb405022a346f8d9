// Every operation of the computer's engine that the app knows by name, and three of the cloud server's: one row each.
//
// A row says where a call goes and what its answer must look like. Bodies are the callers'.
import { codedError } from '../../lib/coded-error';
import { fieldsOf, type Optional } from '../../lib/json';
import { AgentContractError } from './agent-contract-error';
import { decodeMobileBootstrap } from './mobile-sync/bootstrap';
import { decodeMobileModels, decodeMobileProviders } from './mobile-sync/catalog';
import { decodeMobileMessages } from './mobile-sync/messages';
import { decodeMobileSessions } from './mobile-sync/sessions';
import {
  assetChunkPath,
  mobileBootstrapPath,
  mobileCatalogPath,
  mobileMessagesPath,
  mobileSessionsPath,
  workBatchPath,
  type MobileCatalogQuery,
} from './operation-paths';
import { expandPath, plainPath, type TemplateParams } from './request-path';
import { decodeSessionListPage } from './session-list-page';
import { decodeWorkBatch } from './work-batch';

/**
 * GET has a special standing: buildOperation marks it as a read and each other method as not to be
 * replayed. A call that changes something must therefore not be entered as GET, or its operation
 * would say that it may be sent again.
 */
type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

/** The engine on whatever road leads there, the cloud server, or the server's record of the chosen computer. */
type Service = 'engine' | 'server' | 'device';

/**
 * What buildOperation needs to know of one call. It asks selectMethod first, if there is one, and
 * falls back on method; then it has path turn the parameters into the encoded address. The decode
 * function is not run at that point but handed on, for use when the reply is there. Path and
 * selectMethod receive the same parameters, so a field such as isGet can decide the method without
 * ever showing in the path.
 */
interface Row<Params, Reply> {
  /**
   * The row makers set 'engine'. A row for another service spreads the made row and writes its own
   * service after the spread, as connectDevice does; written before it, the value would be
   * overwritten by 'engine' again.
   */
  readonly service: Service;
  /**
   * Only the default: where selectMethod exists, its answer takes precedence.
   */
  readonly method: Method;
  /** The encoded path with its query. */
  path(params: Params): string;
  /** Answers the checked reply; rows without a check pass it on as it came. */
  decode(reply: unknown): Reply;
  /** Decides the method where the parameters do. */
  selectMethod?(params: Params): Method;
}

/**
 * Shared by the calls that read a list page by page. A missing field is left out of the query by
 * the {?...} form, and so is an empty cursor. The calls that take these as opts spread them before
 * their own ids, so that a stray id among the options cannot replace the one in the path.
 */
type PageOptions = Optional<{ cursor: string; limit: number; after: string }>;

/** Makes the rows of one method. The path is a template, or a function where the parameters decide more. */
function rows(method: Method) {
  // For a bare template. Its literal type is kept, and TemplateParams derives the parameters from
  // it, so the names in braces are the single source: renaming {id} to {sessionId} in a row
  // changes what callers must pass. Without a decoder the reply stays unknown, and whoever reads
  // it must check it.
  function row<const Template extends string>(path: Template): Row<TemplateParams<Template>, unknown>;
  // With a decoder the type of the reply comes from what the decoder returns, so callers get the
  // checked type without naming it in the row.
  function row<const Template extends string, Reply>(
    path: Template,
    decode: (reply: unknown) => Reply,
  ): Row<TemplateParams<Template>, Reply>;
  // For a function the parameters come from its own annotation. Where the function takes none, as
  // with appFavorites, the row names them as a type argument; otherwise its selectMethod would
  // have a field that callers could not pass.
  function row<Params>(path: (params: Params) => string): Row<Params, unknown>;
  function row<Params, Reply>(path: (params: Params) => string, decode: (reply: unknown) => Reply): Row<Params, Reply>;
  // The one body behind the four signatures above; callers see only those. Parameters of type
  // never let it accept a path function of whatever parameters, and the cost is that nothing in
  // here is checked against them. When no decoder is given, the default answers the reply
  // unchanged.
  function row(path: string | ((params: never) => string), decode = (reply: unknown) => reply): Row<never, unknown> {
    // A template is wrapped, not expanded: expandPath runs anew for each call with that call's
    // parameters. A function is taken as it is and must do its own encoding, by expandPath or a
    // form, because nothing later encodes what it returns.
    return { service: 'engine', method, path: typeof path === 'string' ? (params) => expandPath(path, params) : path, decode };
  }
  return row;
}
/**
 * One maker for each method, so the table below reads as method, path and optional decoder. The
 * last is called remove because delete is a reserved word and cannot name a constant.
 */
const get = rows('GET');
const post = rows('POST');
const put = rows('PUT');
const patch = rows('PATCH');
const remove = rows('DELETE');

/** The list that a reply is about. One without it says nothing, least of all that there is none. */
const listIn =
  (field: string) =>
  (reply: unknown): readonly unknown[] => {
    const list = fieldsOf(reply)[field];
    // An empty list passes and a missing one throws: {keys: []} gives [], while {} or {keys: {}}
    // ends in list_missing. Without this a reply that merely says 'busy' could be shown as an
    // empty pool of keys. The entries themselves are not checked, which is why they are typed
    // unknown.
    if (!Array.isArray(list)) throw new AgentContractError('list_missing');
    // Only the list is answered, so other fields of the reply are lost to the caller. A row whose
    // callers need them must not use this decoder.
    return list;
  };

/** A family of calls that the caller names by their sub-path, inserted as given. */
const bridge = (prefix: string) => ({
  ...post(({ path }: { readonly path: string; readonly isGet: boolean }) => `${prefix}${path}`),
  // Answers for both cases, so the POST that the spread brings is never used. With the prefix
  // /agent/frends/, a path of chat/me and isGet true become GET /agent/frends/chat/me. The
  // sub-path is not encoded here, so the caller must encode it; dot segments in it, even
  // percent-encoded ones, are refused by plainPath in buildOperation.
  selectMethod: ({ isGet }: { readonly isGet: boolean }): Method => (isGet ? 'GET' : 'POST'),
});

/**
 * The keys are the operation ids and the rows keep their own types, because satisfies checks the
 * shape without widening it; a plain annotation would lose the parameters and replies of each row.
 * Two ways of writing a query differ: {?path} leaves out a missing value and writes a space as +,
 * while ?path={path} writes the name even for an empty value and a space as %20. That is why the
 * git and vcs rows of pcRuntimeClient add their query only when path is not empty.
 */
const operations = {
  // Sessions, messages, queue, todos and subagents
  'agentApi.listSessions': get('/agent/sessions{?cursor,limit,query,workspace}', decodeSessionListPage),
  'agentApi.getSession': get('/agent/sessions/{sessionId}'),
  'agentApi.getSessionRequest': get('/agent/sessions/requests/{clientRequestId}{?workspace}'),
  'agentApi.getSessionRuntimeCapabilities': get('/agent/sessions/{sessionId}/runtime-capabilities'),
  'agentApi.createSession': post('/agent/sessions'),
  'agentApi.prompt': post('/agent/sessions/{sessionId}/prompt'),
  'agentApi.getMessages': get(({ sessionId, cursor, limit, after }: PageOptions & { readonly sessionId: string }) =>
    expandPath('/agent/sessions/{sessionId}/messages{?cursor,limit,after,view}', { sessionId, cursor, limit, after, view: 1 }),
  ),
  'agentApi.exportHtml': get('/agent/sessions/{id}/export'),
  'agentApi.deleteSession': remove('/agent/sessions/{id}'),
  'agentApi.patchSession': patch('/agent/sessions/{id}'),
  'agentApi.compactSession': post('/agent/sessions/{id}/compact'),
  'agentApi.shareSession': post('/agent/sessions/{id}/share'),
  'agentApi.branch': post('/agent/sessions/{id}/branch'),
  'agentApi.listBranchMessages': get('/agent/sessions/{id}/branch-messages'),
  'agentApi.restoreSnapshot': post('/agent/sessions/{id}/snapshots/restore'),
  'agentApi.getReconcile': get(
    ({ id, mode = 'full' }: { readonly id: string; readonly mode?: string }) =>
      `${expandPath('/agent/sessions/{id}/reconcile', { id })}?mode=${mode}`,
  ),
  'agentApi.setSessionModel': post('/agent/sessions/{id}/model'),
  'agentApi.setSessionThinkingLevel': post('/agent/sessions/{id}/thinking-level'),
  'agentApi.abort': post('/agent/sessions/{sessionId}/abort'),
  'agentApi.handoff': post('/agent/sessions/{sessionId}/handoff'),
  'agentApi.previewLocalImage': post('/agent/sessions/{sessionId}/local-image-preview'),
  'agentApi.getArchiveMessages': get(
    ({ id, compactionId, opts }: { readonly id: string; readonly compactionId: string; readonly opts?: PageOptions }) =>
      expandPath('/agent/sessions/{id}/archive/{compactionId}/messages{?cursor,limit,after}', { ...opts, id, compactionId }),
  ),
  'agentApi.loadQueueSnapshot': get('/agent/sessions/{sessionId}/queue'),
  'agentApi.drainQueuedMessages': post('/agent/sessions/{sessionId}/queue/drain'),
  'agentApi.recallQueuedMessage': remove('/agent/sessions/{sessionId}/queue/{messageId}'),
  'agentApi.getTodos': get('/agent/todos{?sessionId}'),
  'agentApi.setTodos': put('/agent/sessions/{sessionId}/todos'),
  'agentApi.getSubagentInit': get('/agent/sessions/{id}/subagents/{subagentId}/init'),
  'agentApi.getSubagentMessages': get(
    ({ id, subagentId, opts }: { readonly id: string; readonly subagentId: string; readonly opts?: PageOptions }) =>
      expandPath('/agent/sessions/{id}/subagents/{subagentId}/messages{?cursor,limit,after}', { ...opts, id, subagentId }),
  ),
  'agentApi.subagentAbort': post('/agent/sessions/{sessionId}/subagents/{subagentId}/abort'),
  'agentApi.holdSubagentLive': put('/agent/sessions/{id}/subagent-live/{leaseId}'),
  'agentApi.releaseSubagentLive': remove('/agent/sessions/{id}/subagent-live/{leaseId}'),

  // Permissions and questions
  'agentApi.listPendingPermissions': get('/agent/permissions'),
  'agentApi.answerPermission': post('/agent/permissions/{requestId}'),
  'agentApi.listPendingQuestions': get('/agent/questions'),
  'agentApi.answerQuestion': post('/agent/questions/{requestId}'),

  // Workspace and files
  'agentApi.getWorkspace': get('/agent/workspace'),
  'agentApi.setWorkspace': post('/agent/workspace'),
  'agentApi.patchWorkspaceMeta': patch('/agent/workspace/meta'),
  'agentApi.deleteWorkspaceRecent': remove('/agent/workspace/recents{?path}'),
  'agentApi.probeWorkspaceAccess': get('/agent/workspace/access{?path}'),
  'agentApi.getWorkspaceGit': get('/agent/workspace/git{?path}'),
  'agentApi.getWorkspaceVcs': get('/agent/workspace/vcs{?path}'),
  'agentApi.listDirs': get('/agent/fs/list{?path}'),
  'agentApi.searchFiles': get('/agent/files/search{?query}'),

  // Health, settings, usage, diagnostics and speech
  'agentApi.health': get('/agent/health'),
  'agentApi.getSettings': get('/agent/settings'),
  'agentApi.putSettings': put('/agent/settings'),
  'agentApi.putToolGroupStyle': put('/agent/settings/display-style'),
  'agentApi.getModelRuntimeSettings': get('/agent/settings/model-runtime'),
  'agentApi.putModelRuntimeSettings': put('/agent/settings/model-runtime'),
  'agentApi.getMetrics': get('/agent/metrics'),
  'agentApi.getUsageStats': get('/agent/usage/stats{?range}'),
  'agentApi.syncUsageNow': post('/agent/usage/sync-now'),
  'agentApi.getDirectConnectDiag': get('/agent/diag/direct-connect'),
  'agentApi.fixDirectConnect': post('/agent/diag/direct-connect/fix'),
  'agentApi.ttsSpeakStream': post('/agent/tts/stream'),
  'agentApi.asrTranscribe': post('/agent/asr'),
  'agentApi.getImageAssetUrl': post('/agent/asset/url'),

  // Models and providers
  'agentApi.listModels': get('/agent/models'),
  'agentApi.refreshModels': post('/agent/models/refresh'),
  'agentApi.listProviders': get('/agent/providers'),
  'agentApi.listAdditionalModels': get('/agent/providers/{providerId}/additional-models'),
  'agentApi.addAdditionalModel': post('/agent/providers/{providerId}/additional-models'),
  'agentApi.applyAdditionalModelReference': patch('/agent/providers/{providerId}/additional-models'),
  'agentApi.removeAdditionalModel': remove('/agent/providers/{providerId}/additional-models'),
  'agentApi.getProviderAccounts': get(
    ({ providerId, opts }: { readonly providerId: string; readonly opts?: { readonly probe?: boolean } }) =>
      expandPath(`/agent/providers/{providerId}/accounts${opts?.probe === false ? '?probe=0' : ''}`, { providerId }),
    listIn('accounts'),
  ),
  'agentApi.disconnectProviderAccount': post('/agent/providers/{providerId}/accounts/{credentialId}/disconnect'),
  'agentApi.setActiveProviderAccount': post('/agent/providers/{providerId}/accounts/{credentialId}/activate'),
  'agentApi.enableProviderAccount': post('/agent/providers/{providerId}/accounts/{credentialId}/enable'),
  'agentApi.getApiKeyPool': get('/agent/providers/{providerId}/apikey-pool', listIn('keys')),
  'agentApi.addApiKey': post('/agent/providers/{providerId}/apikey-pool'),
  'agentApi.activateApiKey': post('/agent/providers/{providerId}/apikey-pool/{keyId}/activate'),
  'agentApi.removeApiKey': remove('/agent/providers/{providerId}/apikey-pool/{keyId}'),
  'agentApi.renameApiKey': patch('/agent/providers/{providerId}/apikey-pool/{keyId}'),
  'agentApi.rotateCredential': post('/agent/providers/{providerId}/credential-rotation'),
  'agentApi.getCredentialRotationHistory': get('/agent/providers/{providerId}/credential-rotation/history'),
  'agentApi.connectDedide': post('/agent/providers/dedide/connect'),
  'agentApi.disconnectDedide': post('/agent/providers/dedide/disconnect'),
  'agentApi.disconnectProvider': post('/agent/providers/{id}/disconnect'),
  'agentApi.setProviderApiKey': put('/agent/providers/{id}/apikey'),
  'agentApi.startProviderOauth': post('/agent/providers/{id}/oauth/start'),
  'agentApi.getProviderOauthStatus': get('/agent/providers/{id}/oauth/status'),
  'agentApi.submitProviderOauthCode': post('/agent/providers/{id}/oauth/code'),
  'agentApi.cancelProviderOauth': post('/agent/providers/{id}/oauth/cancel'),
  'agentApi.addCustomProvider': post('/agent/providers/custom'),
  'agentApi.previewProviderModels': post('/agent/providers/models-preview'),
  'agentApi.refreshProviderModels': post('/agent/providers/{id}/models-refresh'),
  'agentApi.getProviderModelSelection': get('/agent/providers/{providerId}/model-selection', listIn('models')),
  'agentApi.setProviderModelSelected': put('/agent/providers/{providerId}/model-selection', listIn('models')),
  'agentApi.previewProviderThinkingRepair': get('/agent/providers/{providerId}/thinking-repair'),
  'agentApi.applyProviderThinkingRepair': post('/agent/providers/{providerId}/thinking-repair'),

  // Auxiliary model
  'agentApi.auxConfig': get('/agent/aux/config'),
  'agentApi.putAuxConfig': put('/agent/aux/config'),
  'agentApi.auxModelCatalog': get('/agent/aux/models'),
  'agentApi.auxComplete': post('/agent/aux/complete'),

  // Slash commands, extensions, MCP, skills and themes
  'agentApi.slashCommands': get('/agent/commands'),
  'agentApi.putSlashCommand': put('/agent/commands/{name}'),
  'agentApi.deleteSlashCommand': remove('/agent/commands/{name}'),
  'agentApi.listExtensions': get('/agent/extensions'),
  'agentApi.setExtensionEnabled': put('/agent/extensions/{name}'),
  'agentApi.installExtension': post('/agent/extensions/install'),
  'agentApi.getMcp': get('/agent/mcp'),
  'agentApi.putMcp': put('/agent/mcp'),
  'agentApi.listSkills': get('/agent/skills'),
  'agentApi.setSkillEnabled': put('/agent/skills/{name}'),
  'agentApi.reloadSkills': post('/agent/skills/reload'),
  'agentApi.listThemes': get('/agent/themes'),
  'agentApi.importTheme': post('/agent/themes/import'),

  // Memory
  'agentApi.memory': get('/agent/memory'),
  'agentApi.putMemory': put('/agent/memory'),
  'agentApi.clearMemory': post('/agent/memory/clear'),
  'agentApi.migrateMemory': post('/agent/memory/migrate'),
  'agentApi.memoryWhoami': get('/agent/memory/whoami'),
  'agentApi.embeddingAssets': get('/agent/memory/embedding-assets'),
  'agentApi.retryEmbeddingAssets': post('/agent/memory/embedding-assets/retry'),
  'agentApi.memoryBanks': get('/agent/memory/banks'),
  'agentApi.createMemoryBank': post('/agent/memory/banks'),
  'agentApi.deleteMemoryBank': remove('/agent/memory/banks/{bank}'),
  'agentApi.memoryBankGrants': get('/agent/memory/banks/{bank}/grants'),
  'agentApi.grantMemoryBank': post('/agent/memory/banks/{bank}/grants'),
  'agentApi.revokeMemoryBank': remove('/agent/memory/banks/{bank}/grants/{userId}'),
  'agentApi.memoryGrantAccept': post('/agent/memory/banks/{bank}/grants/accept'),
  'agentApi.memoryGrantDecline': post('/agent/memory/banks/{bank}/grants/decline'),
  'agentApi.memoryGrantsPending': get('/agent/memory/grants/pending'),
  'agentApi.memoryBankMembers': get('/agent/memory/banks/{bank}/members'),
  'agentApi.exportMemoryBank': get('/agent/memory/banks/{bank}/export'),
  'agentApi.importMemoryBank': post('/agent/memory/banks/{bank}/import'),
  'agentApi.memoryRecallSet': get('/agent/memory/recall-set'),
  'agentApi.putMemoryRecallSet': put('/agent/memory/recall-set'),
  'agentApi.memorySearchUser': post('/agent/memory/search-user'),
  'agentApi.memoryBinding': get('/agent/memory/binding'),
  'agentApi.putMemoryBinding': put('/agent/memory/binding'),

  // Runtime dependencies
  'agentApi.deps': get('/agent/deps'),
  'agentApi.retryDep': post('/agent/deps/{id}/retry'),
  'agentApi.repairDepPrompt': get('/agent/deps/{id}/repair-prompt'),
  'agentApi.defenderOffer': get('/agent/deps/{id}/defender/offer'),
  'agentApi.defenderAdd': post('/agent/deps/{id}/defender/add'),
  'agentApi.defenderRevoke': post('/agent/deps/{id}/defender/revoke'),

  // Mobile sync reads
  'pcRuntimeClient.readMobileBootstrap': get(mobileBootstrapPath, decodeMobileBootstrap),
  'pcRuntimeClient.readMobileModels': get((params: MobileCatalogQuery) => mobileCatalogPath('/agent/models', params), decodeMobileModels),
  'pcRuntimeClient.readMobileProviders': get(
    (params: MobileCatalogQuery) => mobileCatalogPath('/agent/providers', params),
    decodeMobileProviders,
  ),
  'pcRuntimeClient.readMobileSessions': get(mobileSessionsPath, decodeMobileSessions),
  'pcRuntimeClient.readMobileMessages': get(mobileMessagesPath, decodeMobileMessages),
  'pcRuntimeClient.readWorkBatch': get(workBatchPath, decodeWorkBatch),

  // Sessions and history
  'pcRuntimeClient.listSessionStatuses': get('/agent/sessions/status'),
  'pcRuntimeClient.renameSession': patch('/agent/sessions/{sessionId}'),
  'pcRuntimeClient.deleteSession': remove('/agent/sessions/{sessionId}'),
  'pcRuntimeClient.loadMessages': get(({ sessionID, limit, cursor }: { readonly sessionID: string } & Omit<PageOptions, 'after'>) =>
    expandPath('/agent/sessions/{sessionID}/messages{?profile,view,limit,cursor}', {
      sessionID,
      profile: 'mobile-slim',
      view: 1,
      limit: limit || undefined,
      cursor,
    }),
  ),
  'pcRuntimeClient.listSessionTodos': get('/agent/todos?sessionId={sessionID}'),
  'pcRuntimeClient.openHistoryAttachment': post('/agent/mobile/history-attachment'),

  // Workspace
  'pcRuntimeClient.getWorkspaceGit': get(({ path }: { readonly path: string }) =>
    expandPath(`/agent/workspace/git${path && '?path={path}'}`, { path }),
  ),
  'pcRuntimeClient.getWorkspaceVcs': get(({ path }: { readonly path: string }) =>
    expandPath(`/agent/workspace/vcs${path && '?path={path}'}`, { path }),
  ),
  'pcRuntimeClient.createWorkspaceDir': post('/agent/workspace/mkdir'),
  'pcRuntimeClient.listFsDirs': get('/agent/fs/list?path={path}'),
  'pcRuntimeClient.getWorkspaceHomeDefault': get('/agent/sysapp/model-selection/workspace{?workspace}'),
  'pcRuntimeClient.putWorkspaceHomeDefault': put('/agent/sysapp/model-selection/workspace'),

  // Cloud server and device
  'pcRuntimeClient.listDevices': { ...get('/api/v1/mobile/devices'), service: 'server' },
  'pcRuntimeClient.connectDevice': { ...post('/connect'), service: 'device' },
  'pcRuntimeClient.uploadStaging': { ...post('/staging'), service: 'device' },

  // Bridges
  'pcRuntimeClient.callDaemonProxy': bridge('/agent/sysapp/'),
  'pcRuntimeClient.callFriendsBridge': bridge('/agent/frends/'),

  // Diagnostics, timers and power mode
  'pcRuntimeClient.getSseEgress': get('/agent/diag/sse-egress'),
  'pcRuntimeClient.resetSseEgress': post('/agent/diag/sse-egress/reset'),
  'pcRuntimeClient.sendMobileDiag': post('/agent/diag/mobile'),
  'pcRuntimeClient.diagMetrics': get('/agent/diag/metrics'),
  'pcRuntimeClient.listTimers': get('/agent/timers'),
  'pcRuntimeClient.getTimerDetail': get('/agent/timers/{timerId}'),
  'pcRuntimeClient.getPowerMode': get('/agent/power-mode'),
  'pcRuntimeClient.setPowerMode': put('/agent/power-mode'),

  // Mini apps and market
  'pcRuntimeClient.listExt': get('/agent/ext/list'),
  'pcRuntimeClient.getExt': get('/agent/ext/list?id={id}'),
  'pcRuntimeClient.extDataVersion': get('/agent/ext/{pluginId}/data-version'),
  'pcRuntimeClient.runExtCommand': post('/agent/ext/{pluginId}/run'),
  'pcRuntimeClient.fetchExtBundle': get('/agent/ext/{pluginId}/bundle'),
  'pcRuntimeClient.fetchExtIcon': get('/agent/ext/{pluginId}/icon?format=json'),
  'pcRuntimeClient.marketSearch': get('/agent/ext/market/search?q={q}'),
  'pcRuntimeClient.marketDetail': get('/agent/ext/market/detail/{id}'),
  'pcRuntimeClient.marketDiscover': get('/agent/ext/market/discover'),
  'pcRuntimeClient.marketList': get('/agent/ext/market/list'),
  'pcRuntimeClient.marketInstall': post('/agent/ext/market/install'),
  'pcRuntimeClient.appFavorites': {
    ...get<{ readonly write?: boolean }>(() => '/agent/ext/market/favorites'),
    // Reading and writing share one path, and only write being exactly true makes it a POST.
    // Missing or false gives GET. The replay class follows from this choice, so a write is marked
    // 'never' although the row is made with get.
    selectMethod: ({ write }: { readonly write?: boolean }) => (write === true ? 'POST' : 'GET'),
  },
  'pcRuntimeClient.browseAppSource': get(
    ({ id, path = '', offset = 0 }: { readonly id: string; readonly path?: string; readonly offset?: number }) =>
      expandPath('/agent/ext/market/source/{id}?path={path}&offset={offset}', { id, path, offset }),
  ),
  'pcRuntimeClient.appReviews': get('/agent/ext/market/{id}/ratings'),
  'pcRuntimeClient.submitAppReview': post('/agent/ext/market/{id}/rate'),

  // Assets
  'pcRuntimeClient.fetchAssetChunk': get(assetChunkPath),
  'pcRuntimeClient.assetUploadInit': post('/agent/asset/upload/init'),
  'pcRuntimeClient.assetUploadChunk': post('/agent/asset/upload/chunk'),
  'pcRuntimeClient.assetUploadChunkBinaryUrl': post('/agent/asset/upload/chunk?uploadId={uploadId}&offset={offset}'),
  'pcRuntimeClient.assetUploadStatus': get('/agent/asset/{uploadId}'),
  'pcRuntimeClient.assetUploadComplete': post('/agent/asset/upload/complete'),
  'pcRuntimeClient.appAssetContext': post('/agent/asset/app-context'),
  'pcRuntimeClient.appAssetPromote': post('/agent/asset/app-promote'),
} satisfies Readonly<Record<string, Row<never, unknown>>>;

/**
 * Derived from the table, so adding a row makes its id known, and removing one turns each typed
 * use of it into a compile error.
 */
export type OperationId = keyof typeof operations;
/**
 * Taken from the path function of the row, whether it was written out or made from a template.
 */
export type OperationParams<Id extends OperationId> = Parameters<(typeof operations)[Id]['path']>[0];
/**
 * Unknown for a row without a decoder, since the default decoder promises nothing about the reply.
 */
export type OperationReply<Id extends OperationId> = ReturnType<(typeof operations)[Id]['decode']>;

/**
 * A call described but not sent: whoever sends it picks the road by service, uses method,
 * encodedPath and body, and then passes the reply to decode. The type of the reply travels with
 * it, so the sender need not know which operation it carries.
 */
export interface Operation<Reply = unknown> {
  readonly operationId: OperationId;
  readonly service: Service;
  readonly method: Method;
  /**
   * Already encoded, with its query. Encoding it once more would break it: the %2F in s%2F1 would
   * become %252F and name another session.
   */
  readonly encodedPath: string;
  /**
   * The key is missing when no body was given, so a test for the key tells none from an empty one.
   */
  readonly body?: unknown;
  /** Whether the call may be sent again: a write never is. */
  readonly replayClass: 'read' | 'never';
  /**
   * Throws when a checked reply has the wrong form, so a caller must be ready for a failure even
   * after the call itself went through.
   */
  decode(reply: unknown): Reply;
}

/**
 * Looks up the row, settles the method, builds the path and puts the parts together. It sends
 * nothing and does not look into the body. An unknown id or a refused path throws at once, before
 * there is an operation to send. For readMobileMessages with sessionId 's/1' the row has no
 * selectMethod, so the method is GET, the path starts with /agent/sessions/s%2F1/messages, and the
 * replay class is 'read'.
 */
export function buildOperation<Id extends OperationId>(
  operationId: Id,
  params: OperationParams<Id>,
  body?: unknown,
): Operation<OperationReply<Id>> {
  // The types already limit the id, but one that arrives as plain text at run time is not held by
  // them. Asking for an own key matters: 'constructor' is inherited by the table object, and a
  // plain lookup would find a function there instead of a row.
  if (!Object.hasOwn(operations, operationId)) throw codedError('agent_operation_unsupported');
  // The compiler cannot tie a row looked up by a generic id to the parameters and reply of that
  // same id, so the cast states the link. It holds because both types are derived from this very
  // row.
  const row = operations[operationId] as unknown as Row<OperationParams<Id>, OperationReply<Id>>;
  // A row without selectMethod gives undefined here and falls back on its own method. This must
  // come before the result is built, since the replay class is read from the final method:
  // callDaemonProxy with isGet false is a POST and gets 'never', with isGet true a GET and gets
  // 'read'.
  const method = row.selectMethod?.(params) ?? row.method;
  // plainPath sees the finished path, after templates are filled and bridge sub-paths inserted, so
  // a dot segment is refused wherever it came from: a session id of '.' as well as a bridge path
  // of a/%2E%2e/settings. Only an undefined body is left out; an empty string, null, 0 or false is
  // kept. The decoder is handed over without its row, so it must not rely on this being the row.
  return {
    operationId,
    service: row.service,
    method,
    encodedPath: plainPath(row.path(params)),
    ...(body === undefined ? {} : { body }),
    replayClass: method === 'GET' ? 'read' : 'never',
    decode: row.decode,
  };
}
