// How the host treats an action when the running generation cannot simply be asked.

/** The user wants the connection now: these bring a generation back that the host has given up. */
const manualActions: ReadonlySet<string> = new Set([
  'connect',
  'connectToDevice',
  'retryDeviceSelection',
  'loginToAccount',
  'loginToAccountByCode',
  'loginWithQrExchange',
  'sendAccountLoginCode',
  'logoutAccount',
  'ensureQrDeviceIdentity',
]);

const loginActions: ReadonlySet<string> = new Set(['loginToAccount', 'loginToAccountByCode', 'loginWithQrExchange']);

/** Callers of these wait for a result, so a refusal reaches them as a rejection. All others throw it. */
const awaitedActions: ReadonlySet<string> = new Set([
  'hydrate',
  'sendAccountLoginCode',
  'loginToAccount',
  'loginToAccountByCode',
  'loginWithQrExchange',
  'loadWorkspaceView',
  'listWorkspaceDirectories',
  'selectWorkspaceDirectory',
  'createWorkspaceDirectory',
  'logoutAccount',
  'connect',
  'reevaluateLanTransport',
  'prepareDirectTransport',
  'probeLatency',
  'stageMediumRelayAttachment',
  'continueMediumInHeavyPool',
  'refreshRelayQuota',
  'patchWorkspaceMeta',
  'refreshAvailableDevices',
  'retryDeviceSelection',
  'connectToDevice',
  'loadOlderMessages',
  'loadArchivePage',
  'primeSessionFromCache',
  'refreshConversations',
  'readWorkHistory',
  'loadWorkHistory',
  'loadMoreConversations',
  'refreshConversation',
  'stopGeneration',
  'stopSubagent',
  'respondToPermission',
  'respondToQuestion',
  'respondToQuestionMulti',
  'rejectQuestion',
  'listTimers',
  'getTimerDetail',
  'loadAgentCatalog',
  'getPcPowerMode',
  'setPcPowerMode',
  'getAgentUsageStats',
  'syncAgentUsageNow',
  'exportSessionHtml',
  'getProviderAccounts',
  'disconnectProviderAccount',
  'setActiveProviderAccount',
  'enableProviderAccount',
  'getApiKeyPool',
  'addApiKey',
  'activateApiKey',
  'removeApiKey',
  'renameApiKey',
  'reinjectOutbox',
  'recallQueuedMessage',
  'drainQueuedMessages',
  'createConversation',
  'prepareConversation',
  'startPendingFirstMessage',
  'withdrawPendingFirstMessage',
  'sendPrompt',
  'retryFailedPrompt',
  'queryUnknownPrompt',
  'retryFailedTurn',
  'toggleDiagnosticsUnlocked',
  'ensureQrDeviceIdentity',
]);

export const isManualAction = (name: string, args: readonly unknown[]) =>
  manualActions.has(name) || (name === 'hydrate' && args[0] === true);

export const isLoginAction = (name: string) => loginActions.has(name);

export const isAwaitedAction = (name: string) => awaitedActions.has(name);
