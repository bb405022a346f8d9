// What phones report of their links to computers: how each attempt to connect went, and how many bytes took which way.
// No addresses and no content. The phone checks a record before it keeps it, the service before it takes it.

export const LINK_SCHEMA = 2;
/** The largest duration that is told, in milliseconds. */
export const LINK_SEG_MAX_MS = 600_000;

export const ENDS = ['phone', 'pc'] as const;
export const PLATFORMS = ['android', 'ios', 'windows', 'macos', 'linux', 'harmony', 'unknown'] as const;
export const TRIGGERS = ['cold', 'resume', 'netchange', 'lost', 'manual', 'retry', 'upgrade', 'offer'] as const;
export const NET_TYPES = ['wifi', 'cellular', 'ethernet', 'vpn', 'none', 'unknown', 'other'] as const;
export const CELL_GENS = ['2g', '3g', '4g', '5g', 'unknown'] as const;
export const TRISTATE = ['yes', 'no', 'unknown'] as const;
export const ROUTES = ['lan', 'direct', 'relay', 'tunnel'] as const;
export const SELECTED_ROUTES = [...ROUTES, 'none'] as const;
export const TRAFFIC_ROUTES = [...ROUTES, 'cloud', 'unknown'] as const;
export const ROUTE_RESULTS = ['ok', 'fail', 'skipped', 'superseded', 'pending'] as const;
export const RESULTS = ['ok', 'fail', 'abandoned', 'unknown'] as const;
export const FAIL_CODES = [
  'pc_unavailable',
  'ice_failed',
  'ticket',
  'signal_timeout',
  'signal_failed',
  'stream_timeout',
  'turn_unavailable',
  'network_none',
  'dc_timeout',
  'rpc_failed',
  'auth',
  'superseded',
  'other',
] as const;
export const CAND_TYPES = ['host', 'srflx', 'prflx', 'relay', 'na'] as const;
export const PROTOS = ['udp', 'tcp', 'tls', 'na'] as const;
export const FAMILIES = ['v4', 'v6', 'na'] as const;
export const PC_PRESENCE = ['online', 'offline', 'unknown'] as const;
export const TRAFFIC_DIRS = ['up', 'down'] as const;
export const SEG_KEYS = [
  'lan_probe',
  'ticket',
  'turn_cred',
  'signal_rtt',
  'pc_total',
  'pc_gather',
  'gather',
  'answer',
  'ice',
  'dc_open',
  'first_rpc',
  'first_frame',
  'facts_ready',
  'local_visible',
  'first_user_op',
  'total',
] as const;

type LinkPlatform = (typeof PLATFORMS)[number];
export type LinkTrigger = (typeof TRIGGERS)[number];
export type LinkRoute = (typeof ROUTES)[number];
export type RouteResult = (typeof ROUTE_RESULTS)[number];
type LinkResult = (typeof RESULTS)[number];
export type LinkFailCode = (typeof FAIL_CODES)[number];
export type CandidateType = (typeof CAND_TYPES)[number];
export type LinkProtocol = (typeof PROTOS)[number];
export type AddressFamily = (typeof FAMILIES)[number];
export type SegmentName = (typeof SEG_KEYS)[number];
export type TrafficRoute = (typeof TRAFFIC_ROUTES)[number];
export type TrafficDirection = (typeof TRAFFIC_DIRS)[number];
type Tristate = (typeof TRISTATE)[number];

export interface LinkNetwork {
  readonly type: (typeof NET_TYPES)[number];
  readonly cell_gen?: (typeof CELL_GENS)[number];
  readonly vpn: Tristate;
  readonly ipv6: Tristate;
}

/** What every record says of the phone that wrote it. */
export interface RecordOrigin {
  readonly event_id: string;
  readonly end: (typeof ENDS)[number];
  /** Wall time of the start. */
  readonly ts: number;
  readonly app_ver: string;
  readonly platform: LinkPlatform;
  readonly os_major?: string;
  /** Tells phones apart without telling which they are. */
  readonly device_hash: string;
  /** A label that a tester has set. */
  readonly scenario?: string;
}

export interface RouteEntry {
  readonly route: LinkRoute;
  readonly result: RouteResult;
  readonly code?: LinkFailCode;
  readonly ms?: number;
}

export interface SelectedRoute {
  readonly route: (typeof SELECTED_ROUTES)[number];
  readonly local?: CandidateType;
  readonly remote?: CandidateType;
  readonly proto?: LinkProtocol;
  readonly family?: AddressFamily;
  readonly relay_proto?: LinkProtocol;
}

export type CandidateCounts = { readonly [Type in Exclude<CandidateType, 'na'>]?: number };

/** How one attempt to connect went. Segments are milliseconds since its start. */
export interface AttemptRecord extends RecordOrigin {
  readonly kind: 'attempt';
  readonly attempt_id: string;
  readonly ice_id?: string;
  readonly trigger: LinkTrigger;
  readonly away_ms?: number;
  readonly net: LinkNetwork;
  readonly routes?: readonly RouteEntry[];
  /** The way that the first frame took. */
  readonly selected?: SelectedRoute;
  readonly cands?: { readonly local?: CandidateCounts; readonly remote?: CandidateCounts };
  readonly seg: { readonly [Name in SegmentName]?: number };
  readonly result: LinkResult;
  readonly fail_code?: LinkFailCode;
  readonly banner_shown?: boolean;
  readonly bootstrap_count?: number;
  readonly resync_full?: boolean;
  readonly pc_presence?: (typeof PC_PRESENCE)[number];
}

export interface TrafficRow {
  readonly route: TrafficRoute;
  readonly category: string;
  readonly dir: TrafficDirection;
  readonly bytes: number;
  readonly count: number;
  /** The most bits within one second. */
  readonly peak_bps?: number;
}

/** How many bytes took which way within a time. */
export interface TrafficRecord extends RecordOrigin {
  readonly kind: 'traffic';
  readonly window_ms: number;
  readonly rows: readonly TrafficRow[];
}

export type LinkRecord = AttemptRecord | TrafficRecord;
