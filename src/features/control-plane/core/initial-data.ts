// What a running generation starts from before anything saved is back.
import { unknownComputers } from '../account/model/device-state';
import { NOTHING_OFFERED } from '../catalog/model/catalog-state';
import { NOTHING_PENDING } from '../prompts/model/interaction-state';
import type { SessionExtras } from '../sessions/model/rows/chat-row';
import { emptyWorkspace } from '../sessions/model/state/workspace-state';
import type { RuntimeConfig } from './runtime-config';
import type { RuntimeData, TransportStats } from './state';

const EMPTY_TRANSPORT_STATS: TransportStats = { lanTry: 0, lanOk: 0, rtcTry: 0, rtcOk: 0, tunnelTry: 0, tunnelOk: 0 };

/** The extras are the read model's own empty value, so that an idle screen sees no change when they are cleared. */
export function createInitialData(defaults: RuntimeConfig, emptyExtras: SessionExtras): RuntimeData {
  return {
    hydrated: false,
    hydrationError: null,
    accountAccessToken: null,
    accountRefreshToken: null,
    accountUser: null,
    runtimeConfig: { ...defaults },
    accessToken: null,
    connectionState: defaults.deviceId === '' ? 'needs-setup' : 'connecting',
    connectionFence: 'none',
    realtimeHealth: 'offline',
    hasConnectedOnce: false,
    transportMode: 'tunnel',
    dcActive: false,
    lanTicket: null,
    lanTicketExpiresAtMs: 0,
    networkType: 'unknown',
    networkRevision: 0,
    rtcRoute: 'unknown',
    directPreparationStatus: 'idle',
    directPreparationAttempts: 0,
    directPreparationIntentId: null,
    transportStats: EMPTY_TRANSPORT_STATS,
    latencyProbe: null,
    realtimeSyncStatus: 'idle',
    realtimeSyncNonce: 0,
    computerAheadMs: 0,
    ...emptyWorkspace(''),
    ...unknownComputers(true),
    conversations: [],
    hasMoreConversations: false,
    loadingMoreConversations: false,
    loadingOlderBySession: {},
    lastMessagesPageBytes: null,
    activeSessionId: null,
    lastSessionId: null,
    goneSessionIds: new Set(),
    activeSessionRows: [],
    activeTailStatus: null,
    activeUsageLine: null,
    activeSessionExtras: emptyExtras,
    sessionModelById: {},
    sessionThinkingById: {},
    ...NOTHING_PENDING,
    ...NOTHING_OFFERED,
    favorites: null,
    extCatalogVersion: 0,
    pendingFirstMessage: null,
    remotePreference: 'webrtc',
    pinnedSessionIds: new Set(),
    conversationReadAtById: {},
    railDragging: false,
    favEditing: false,
    powerSaveLevel: 'performance',
    diagnosticsUnlocked: false,
    toolGroupStyle: 'count',
    error: null,
    notice: null,
  };
}
