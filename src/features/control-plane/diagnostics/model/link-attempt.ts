// One attempt to connect, from the reason that began it to what is reported of it.
//
//   local ──another reason to connect──▶ connect ──first frame, failure, next attempt, background or two minutes──▶ reported
//
// A cold start first prepares what the phone has saved; that ends without a report unless it goes on to connect.
import { present, type Writable } from '../../../../../lib/json';
import {
  LINK_SEG_MAX_MS,
  type AddressFamily,
  type AttemptRecord,
  type CandidateType,
  type LinkFailCode,
  type LinkNetwork,
  type LinkProtocol,
  type LinkTrigger,
  type RecordOrigin,
  type RouteEntry,
  type SegmentName,
  type SelectedRoute,
} from '../../../../../shared/link-telemetry/link-record';

/** What is remembered of one that has ended. */
export type RecentLinkAttempt = Pick<AttemptRecord, 'attempt_id' | 'trigger' | 'result' | 'ts'>;

export interface LinkAttempt {
  /** Whom it is made for. */
  owner: string;
  readonly id: string;
  /** Wall time of its start. */
  readonly ts: number;
  /** Monotonic time from which its segments count. */
  readonly origin: number;
  readonly trigger: LinkTrigger;
  readonly awayMs: number | undefined;
  net: LinkNetwork;
  phase: 'local' | 'connect';
  readonly seg: Writable<AttemptRecord['seg']>;
  routes: readonly RouteEntry[];
  bannerShown: boolean;
  bootstraps: number;
  resyncFull: boolean;
  iceId?: string;
  /** What the data channel turned out to be. */
  rtc?: SelectedRoute;
  selected?: SelectedRoute;
  cands?: NonNullable<AttemptRecord['cands']>;
  failure?: { readonly code: LinkFailCode; readonly at: number | undefined };
}

/** Why an attempt ends. */
export type AttemptEnd = 'window' | 'superseded' | 'fail' | 'background';

export type DataChannelRoute = 'unknown' | 'direct' | 'relay';

/** How the app reaches the computer at the moment. */
export interface LinkPath {
  readonly mode: string;
  readonly rtcRoute: string;
}

/** The two candidates that a data channel uses. */
export interface CandidatePair {
  readonly local?: CandidateType;
  readonly remote?: CandidateType;
  readonly proto?: LinkProtocol;
  readonly family?: AddressFamily;
  readonly relayProto?: LinkProtocol;
}

const MAX_ROUTES = 8;
const MAX_BOOTSTRAPS = 1000;

/** A duration as it is reported; nothing when it is none. */
export function segMs(value: unknown): number | undefined {
  return Number.isFinite(value) && (value as number) >= 0 ? Math.min(LINK_SEG_MAX_MS, Math.round(value as number)) : undefined;
}

/** Only the first time counts. `now` is monotonic. */
export function markSegment({ seg, origin }: LinkAttempt, name: SegmentName, now: number): void {
  if (seg[name] === undefined) Object.assign(seg, present({ [name]: segMs(now - origin) }));
}

export function linkFailCodeFor(message: string): LinkFailCode {
  if (message === 'pc_unavailable') return message;
  if (/timeout/i.test(message)) return 'stream_timeout';
  return /auth|forbidden|\b40[13]\b/i.test(message) ? 'auth' : 'other';
}

/** Why the first of the tried ways failed. */
export const routeFailure = ({ routes }: LinkAttempt): LinkFailCode =>
  routes.find(({ result, code }) => result === 'fail' && code !== undefined)?.code ?? 'other';

/** One entry for each route. What once worked stays. */
export function upsertRoute(attempt: LinkAttempt, entry: RouteEntry): void {
  const { routes } = attempt;
  const known = routes.find(({ route }) => route === entry.route);
  if (known === undefined) attempt.routes = [...routes, entry].slice(0, MAX_ROUTES);
  else if (known.result !== 'ok') attempt.routes = routes.map((other) => (other === known ? entry : other));
}

export function rtcRouteOf({ local, remote, proto, family, relayProto }: CandidatePair): SelectedRoute {
  const types = [local, remote];
  const relayed = types.includes('relay');
  if (!relayed && types.some((type) => type === undefined || type === 'na')) return { route: 'none' };
  const relay = relayed ? relayProto : undefined;
  return { route: relayed ? 'relay' : 'direct', ...present({ local, remote, proto, family, relay_proto: relay }) };
}

/** Where the data channel's bytes are counted. */
export const dataChannelRouteOf = ({ route }: SelectedRoute): DataChannelRoute =>
  route === 'direct' || route === 'relay' ? route : 'unknown';

/** The way of the first frame, as it was named or else as the app goes now. */
export function selectedRouteOf(named: string, { rtc }: LinkAttempt, path: LinkPath | null): SelectedRoute {
  const measured = (route: 'relay' | 'direct'): SelectedRoute => (rtc?.route === route ? rtc : { route });
  if (named === 'lan-direct') return { route: 'lan' };
  if (named === 'turn-relay') return measured('relay');
  if (named === 'p2p-direct') return measured('direct');
  if (path?.mode === 'tunnel') return { route: 'tunnel' };
  if (path?.mode === 'lan-direct') return { route: 'lan' };
  if (path?.mode !== 'webrtc') return { route: 'none' };
  const { rtcRoute } = path;
  return rtc ?? { route: rtcRoute === 'relay' || rtcRoute === 'direct' ? rtcRoute : 'none' };
}

/** What is reported, besides who reports it. `now` counts from the attempt's start; `network` is the latest known. */
export function reportOf(
  attempt: LinkAttempt,
  end: AttemptEnd,
  now: number | undefined,
  network: LinkNetwork,
): Omit<AttemptRecord, keyof RecordOrigin> {
  const { id, iceId, trigger, awayMs, net, routes, selected, cands, failure, bootstraps } = attempt;
  const { first_frame: frame, first_rpc: rpc = 0 } = attempt.seg;
  const [result, code, total] =
    frame !== undefined
      ? (['ok', undefined, Math.max(frame, rpc)] as const)
      : failure !== undefined
        ? (['fail', failure.code, failure.at] as const)
        : end === 'window'
          ? (['unknown', undefined, now] as const)
          : (['abandoned', end === 'superseded' ? end : undefined, now] as const);
  return {
    kind: 'attempt',
    attempt_id: id,
    trigger,
    net: net.type === 'unknown' ? { ...network, ipv6: net.ipv6 } : net,
    seg: { ...attempt.seg, ...present({ total }) },
    result,
    ...present({
      ice_id: iceId,
      away_ms: awayMs,
      routes: routes.length > 0 ? routes : undefined,
      selected,
      cands,
      fail_code: code,
      banner_shown: attempt.bannerShown || undefined,
      bootstrap_count: Math.min(MAX_BOOTSTRAPS, bootstraps) || undefined,
      resync_full: attempt.resyncFull || undefined,
    }),
  };
}
