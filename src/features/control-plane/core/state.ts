// Everything that the store publishes, divided among thirteen domains. A field changes only through its own domain.
//
// Maps are plain records keyed by id; read them with `entryOf` where the id comes from outside.
import type { MobileCatalogDisplay, MobileModelInfo, ModelSelection } from '../../../../shared/agent-contract/mobile-sync/catalog';
import type { AccountUser } from '../account/model/account-user';
import type { Computer } from '../account/model/computer';
import type { WorkspaceHomeDefaultsState } from '../catalog/model/home-default';
import type { ToolGroupStyle } from '../catalog/model/tool-group-style';
import type { AppIcon, ExtItem, MobileApp } from '../clients/model/mini-app-records';
import type { PendingFirstMessage } from '../prompts/model/pending-first-message';
import type { PendingPermission, PendingQuestion } from '../prompts/model/pending-request';
import type { StopEpisode } from '../prompts/model/stop-episode';
import type { ChatRow, SessionExtras, TailStatus, UsageLine } from '../sessions/model/rows/chat-row';
import type { Conversation } from '../sessions/model/state/conversation';
import type { FavoriteLayout } from '../storage/model/favorite-layout';
import type { PowerSaveLevel, RemotePreference } from '../storage/preferences';
import type { PersistedRuntimeConfig, RuntimeConfig } from './runtime-config';
import { ACCOUNT_CONFIG_FIELDS, CONNECTION_CONFIG_FIELDS, DEVICE_CONFIG_FIELDS, WORKSPACE_CONFIG_FIELDS } from './runtime-config';

type ById<Value> = Readonly<Record<string, Value>>;

interface HydrationData {
  /** Saved data is on screen. */
  readonly hydrated: boolean;
  readonly hydrationError: string | null;
}

interface AccountData {
  readonly accountAccessToken: string | null;
  readonly accountRefreshToken: string | null;
  readonly accountUser: AccountUser | null;
}

export interface ConnectionData {
  /** The account's access token while engine calls may use it. */
  readonly accessToken: string | null;
  readonly connectionState: 'needs-setup' | 'connecting' | 'connected' | 'error';
  /** Keeps the state from becoming "connected" by itself. */
  readonly connectionFence: 'none' | 'auth' | 'manual_recovery';
  readonly realtimeHealth: 'live' | 'reconnecting' | 'offline';
  readonly hasConnectedOnce: boolean;
  readonly transportMode: 'tunnel' | 'lan-direct' | 'webrtc';
  /** A data channel carries the engine's calls. */
  readonly dcActive: boolean;
  readonly lanTicket: string | null;
  readonly lanTicketExpiresAtMs: number;
  /** "none", "wifi", "cellular", "unknown" or another type that the phone reports. */
  readonly networkType: string;
  readonly networkRevision: number;
  readonly rtcRoute: 'unknown' | 'direct' | 'relay';
  readonly directPreparationStatus: 'idle' | 'preparing' | 'retrying' | 'ready' | 'exhausted';
  readonly directPreparationAttempts: number;
  readonly directPreparationIntentId: string | null;
}

/** How often each way to the computer was tried and how often it worked, over all runs of the app. */
export interface TransportStats {
  readonly lanTry: number;
  readonly lanOk: number;
  readonly rtcTry: number;
  readonly rtcOk: number;
  readonly tunnelTry: number;
  readonly tunnelOk: number;
}

export interface LatencyProbe {
  readonly probing: boolean;
  readonly at: number;
  readonly via: ConnectionData['transportMode'];
  /** Milliseconds per round trip; -1 for one that failed. */
  readonly rtts: readonly number[];
}

interface DiagnosticsData {
  readonly transportStats: TransportStats;
  readonly latencyProbe: LatencyProbe | null;
}

export interface MobileSyncData {
  readonly realtimeSyncStatus: 'idle' | 'syncing' | 'ready' | 'retrying' | 'failed';
  /** Rises whenever an event stream opens or starts over. */
  readonly realtimeSyncNonce: number;
  /** How far the computer's clock is ahead of the phone's, as far as that tells: 0 while they agree. */
  readonly computerAheadMs: number;
}

export interface WorkspaceMetaEntry {
  /** When it was pinned; the larger number stands first. */
  readonly pinned?: number;
  readonly folded?: boolean;
  readonly removed?: boolean;
}

export interface VersionControlEntry {
  readonly type: string;
  readonly repoName: string;
  readonly branch: string;
}

export interface WorkspaceData {
  readonly workspaceMeta: ById<WorkspaceMetaEntry>;
  /** Newest first. */
  readonly workspaceRecents: readonly string[];
  readonly currentWorkspacePath: string;
  readonly vcsByWorkspace: ById<readonly VersionControlEntry[]>;
}

export interface DeviceData {
  readonly deviceRefreshState: 'idle' | 'refreshing' | 'success' | 'error';
  readonly deviceRefreshMessage: string | null;
  readonly selectedDeviceId: string | null;
  readonly deviceSelectionState: 'loading' | 'required' | 'selected' | 'error';
  readonly deviceSelectionMessage: string | null;
  readonly availableDevices: readonly Computer[];
}

interface ConversationReadsData {
  readonly conversations: readonly Conversation[];
  readonly hasMoreConversations: boolean;
  readonly loadingMoreConversations: boolean;
  readonly loadingOlderBySession: ById<true>;
  readonly lastMessagesPageBytes: number | null;
}

export interface ReadModelData {
  readonly activeSessionId: string | null;
  /** That was open last: it is what other pages mean by "the current one". */
  readonly lastSessionId: string | null;
  /** Those that the computer has deleted, as far as it was heard. */
  readonly goneSessionIds: ReadonlySet<string>;
  readonly activeSessionRows: readonly ChatRow[];
  readonly activeTailStatus: TailStatus | null;
  readonly activeUsageLine: UsageLine | null;
  readonly sessionModelById: ById<ModelSelection>;
  readonly sessionThinkingById: ById<string>;
  readonly activeSessionExtras: SessionExtras;
}

export interface InteractionData {
  readonly pendingPermissionsByConversation: ById<readonly PendingPermission[]>;
  readonly pendingQuestionsByConversation: ById<readonly PendingQuestion[]>;
  readonly stopEpisodeBySessionId: ById<StopEpisode>;
  /** How many stops of this phone are on their way. */
  readonly stopRequestsBySessionId: ById<number>;
}

/** All that the computer offers to choose from, as of one moment. */
export interface AgentCatalog extends MobileCatalogDisplay {
  readonly models: readonly MobileModelInfo[];
}

/** For which app the menu is open. */
export interface AppMenuTarget {
  readonly id: string;
  /** The link that has led there. */
  readonly href?: string;
  /** With what it opens; the app's details, if nothing is said. */
  readonly section?: 'detail' | 'reviews' | 'source';
}

/** The account's favourite mini apps. */
export interface FavoriteApps {
  /** In the order of the account, which is the same on all devices. */
  readonly ids: readonly string[];
  /** The slot of each on the home page of this phone. */
  readonly layout: FavoriteLayout;
  /** The computer has named them once, or was asked in vain. Before that an empty list says nothing. */
  readonly isKnown: boolean;
  /** Why changes still wait for the computer. */
  readonly failure: string | null;
}

interface CatalogData {
  /** Null until somebody has asked for it. */
  readonly agentCatalog: AgentCatalog | null;
  /** Its providers and defaults, without the models; null until somebody has asked for them. */
  readonly catalogContents: MobileCatalogDisplay | null;
  readonly homeDefault: WorkspaceHomeDefaultsState;
  /** Mini apps: those of the computer and, once a direct road was there, those of its market. */
  readonly apps: readonly MobileApp[];
  /** Those of the computer alone, in its order; null until it is known. */
  readonly computerApps: readonly ExtItem[] | null;
  readonly appMenu: AppMenuTarget | null;
  /** Those whose page the phone lacks, or has in an older version. */
  readonly outdatedApps: ReadonlySet<string>;
  /** Those that the computer is installing for this phone. */
  readonly installingApps: ReadonlySet<string>;
  /** By app, its icon and of which version that is; a null icon for one without. */
  readonly appIcons: ById<{ readonly version: string; readonly icon: AppIcon | null }>;
  /** Null until they are read. */
  readonly favorites: FavoriteApps | null;
  /** Rises whenever they change. */
  readonly extCatalogVersion: number;
}

interface PromptData {
  readonly pendingFirstMessage: PendingFirstMessage | null;
}

type NoticeSource = 'hydration' | 'recovery' | 'account' | 'device' | 'prompt' | 'interaction' | 'conversation' | 'sync' | 'ui';

/** What the app has to tell, wherever the user is. */
export interface Notice {
  readonly source: NoticeSource;
  /** "exhausted": recovery gave up and needs the user. */
  readonly kind: 'failure' | 'exhausted' | 'info';
  readonly text: string;
}

export interface UiData {
  readonly remotePreference: RemotePreference;
  readonly pinnedSessionIds: ReadonlySet<string>;
  readonly conversationReadAtById: ById<number>;
  readonly railDragging: boolean;
  readonly favEditing: boolean;
  readonly powerSaveLevel: PowerSaveLevel;
  readonly diagnosticsUnlocked: boolean;
  /** Set on the computer. */
  readonly toolGroupStyle: ToolGroupStyle;
  /** The text of `notice`. */
  readonly error: string | null;
  readonly notice: Notice | null;
}

export interface RuntimeData
  extends
    HydrationData,
    AccountData,
    ConnectionData,
    DiagnosticsData,
    MobileSyncData,
    WorkspaceData,
    DeviceData,
    ConversationReadsData,
    ReadModelData,
    InteractionData,
    CatalogData,
    PromptData,
    UiData {
  /** The one field that several domains share, member by member. */
  readonly runtimeConfig: RuntimeConfig;
}

/** Every path that a domain can own, with the type of its value. */
export type DataFields = Omit<RuntimeData, 'runtimeConfig'> & {
  readonly [Member in keyof PersistedRuntimeConfig as `runtimeConfig.${Member}`]: PersistedRuntimeConfig[Member];
} & {
  /** Undefined removes it. */
  readonly 'runtimeConfig.lanBaseUrl': string | undefined;
};
export type DataPath = keyof DataFields;

export const DOMAIN_FIELDS = {
  hydration: ['hydrated', 'hydrationError'],
  account: ['accountAccessToken', 'accountRefreshToken', 'accountUser', ...ACCOUNT_CONFIG_FIELDS],
  connection: [
    'accessToken',
    'connectionState',
    'connectionFence',
    'realtimeHealth',
    'hasConnectedOnce',
    'transportMode',
    'dcActive',
    'lanTicket',
    'lanTicketExpiresAtMs',
    'networkType',
    'networkRevision',
    'rtcRoute',
    'directPreparationStatus',
    'directPreparationAttempts',
    'directPreparationIntentId',
    ...CONNECTION_CONFIG_FIELDS,
  ],
  diagnostics: ['transportStats', 'latencyProbe'],
  mobileSync: ['realtimeSyncStatus', 'realtimeSyncNonce', 'computerAheadMs'],
  workspace: ['workspaceMeta', 'workspaceRecents', 'currentWorkspacePath', 'vcsByWorkspace', ...WORKSPACE_CONFIG_FIELDS],
  device: [
    'deviceRefreshState',
    'deviceRefreshMessage',
    'selectedDeviceId',
    'deviceSelectionState',
    'deviceSelectionMessage',
    'availableDevices',
    ...DEVICE_CONFIG_FIELDS,
  ],
  conversationReads: [
    'conversations',
    'hasMoreConversations',
    'loadingMoreConversations',
    'loadingOlderBySession',
    'lastMessagesPageBytes',
  ],
  readModel: [
    'activeSessionId',
    'lastSessionId',
    'goneSessionIds',
    'activeSessionRows',
    'activeTailStatus',
    'activeUsageLine',
    'sessionModelById',
    'sessionThinkingById',
    'activeSessionExtras',
  ],
  interaction: ['pendingPermissionsByConversation', 'pendingQuestionsByConversation', 'stopEpisodeBySessionId', 'stopRequestsBySessionId'],
  catalog: [
    'agentCatalog',
    'catalogContents',
    'homeDefault',
    'apps',
    'computerApps',
    'appMenu',
    'outdatedApps',
    'installingApps',
    'appIcons',
    'favorites',
    'extCatalogVersion',
  ],
  prompt: ['pendingFirstMessage'],
  ui: [
    'remotePreference',
    'pinnedSessionIds',
    'conversationReadAtById',
    'railDragging',
    'favEditing',
    'powerSaveLevel',
    'diagnosticsUnlocked',
    'toolGroupStyle',
    'error',
    'notice',
  ],
} as const satisfies Readonly<Record<string, readonly DataPath[]>>;

export const ALL_DATA_PATHS: readonly DataPath[] = Object.values(DOMAIN_FIELDS).flat();
