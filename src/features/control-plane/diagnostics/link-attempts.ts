// Follows the one attempt to connect that is open, and remembers how the last ones went.
//
// Whoever times a part of an attempt holds on to that attempt: what arrives late never touches the next one.
import type { Clock } from '../../../../lib/clock';
import { present } from '../../../../lib/json';
import type {
  AttemptRecord,
  LinkFailCode,
  LinkNetwork,
  LinkRoute,
  RecordOrigin,
  RouteResult,
  SegmentName,
} from '../../../../shared/link-telemetry/link-record';
import { recoveryTriggerForMessage } from '../core/recovery-reason';
import { createLinkRtcProbe, type IceMode, type LinkRtcProbe } from './link-rtc-probe';
import {
  type RecentLinkAttempt,
  dataChannelRouteOf,
  linkFailCodeFor,
  markSegment,
  reportOf,
  routeFailure,
  segMs,
  selectedRouteOf,
  upsertRoute,
  type AttemptEnd,
  type DataChannelRoute,
  type LinkAttempt,
  type LinkPath,
} from './model/link-attempt';
import type { NewLinkId } from './model/link-ids';

/** An attempt that has come to nothing by then is given up. */
const ATTEMPT_WINDOW_MS = 120_000;
/** An attempt may have begun so long before it is told of. */
const LONGEST_BACK_DATE_MS = 60_000;
const LONGEST_AWAY_MS = 2_147_483_647;
const MAX_RECENT = 20;

type EndLinkRoute = (result: RouteResult, code?: LinkFailCode) => void;

interface LinkAttemptsDeps {
  readonly clock: Pick<Clock, 'wall' | 'monotonic'>;
  readonly newLinkId: NewLinkId;
  /** For whom the phone works now, as a digest. */
  readonly owner: () => string;
  readonly network: () => LinkNetwork;
  readonly path: () => LinkPath | null;
  readonly report: (ts: number, facts: Omit<AttemptRecord, keyof RecordOrigin>) => void;
  /** Asks to be looked at again when the open attempt is too old. */
  readonly wakeAfter: (ms: number) => void;
}

export function createLinkAttempts({ clock, newLinkId, owner, network, path, report, wakeAfter }: LinkAttemptsDeps) {
  let open: LinkAttempt | undefined;
  let dataChannelRoute: DataChannelRoute = 'unknown';
  let recent: { readonly owner: string; readonly attempts: readonly RecentLinkAttempt[] } = { owner: '', attempts: [] };

  const since = (start: number) => segMs(clock.monotonic() - start);
  /** The attempt that connects and has not got through yet. */
  const connecting = () => (open?.phase === 'connect' && open.seg.first_frame === undefined ? open : undefined);

  const end = (reason: AttemptEnd) => {
    const attempt = open;
    open = undefined;
    if (attempt === undefined || attempt.owner !== owner() || attempt.phase === 'local') return;
    const facts = reportOf(attempt, reason, since(attempt.origin), network());
    const before = recent.owner === attempt.owner ? recent.attempts : [];
    const entry = { attempt_id: attempt.id, trigger: attempt.trigger, result: facts.result, ts: attempt.ts };
    recent = { owner: attempt.owner, attempts: [entry, ...before].slice(0, MAX_RECENT) };
    report(attempt.ts, facts);
  };

  const calls = {
    /** Newest first. */
    recentLinkAttempts: (): readonly RecentLinkAttempt[] => (recent.owner === owner() ? recent.attempts : []),
    /** `reason` is a text for the log of recoveries, `startedAt` wall time. */
    beginLinkAttempt(reason: string, startedAt: number, awayMs?: number): void {
      const current = owner();
      if (open?.owner !== current) open = undefined;
      const trigger = recoveryTriggerForMessage(reason);
      if (open?.phase === 'local') {
        if (trigger !== 'cold') open.phase = 'connect';
        return;
      }
      end('superseded');
      dataChannelRoute = 'unknown';
      const now = clock.wall();
      const back = now - startedAt;
      const isDated = Number.isFinite(startedAt) && startedAt > 0;
      open = {
        owner: current,
        id: newLinkId('a'),
        ts: isDated ? Math.round(startedAt) : now,
        origin: clock.monotonic() - (back >= 0 && back <= LONGEST_BACK_DATE_MS ? back : 0),
        trigger,
        awayMs: trigger === 'resume' && awayMs !== undefined && awayMs >= 0 ? Math.min(LONGEST_AWAY_MS, Math.round(awayMs)) : undefined,
        net: network(),
        phase: trigger === 'cold' ? 'local' : 'connect',
        seg: {},
        routes: [],
        bannerShown: false,
        bootstraps: 0,
        resyncFull: false,
      };
      wakeAfter(ATTEMPT_WINDOW_MS);
    },
    /** Only the first time counts. */
    markLinkSeg(name: SegmentName): void {
      if (open === undefined || (name === 'local_visible' && open.trigger !== 'cold')) return;
      markSegment(open, name, clock.monotonic());
    },
    /** The first frame has come over this way. */
    markLinkFrame(route: string): void {
      const attempt = connecting();
      if (attempt === undefined) return;
      markSegment(attempt, 'first_frame', clock.monotonic());
      const selected = selectedRouteOf(route, attempt, path());
      attempt.selected = selected;
      const { first_rpc: ms } = attempt.seg;
      if (selected.route === 'tunnel' || selected.route === 'lan')
        upsertRoute(attempt, { route: selected.route, result: 'ok', ...present({ ms }) });
      dataChannelRoute = dataChannelRouteOf(selected);
    },
    failLinkAttempt(message: string): void {
      const attempt = connecting();
      if (attempt === undefined) return;
      const onlyDirect = message === 'direct_unavailable';
      attempt.failure = { code: onlyDirect ? routeFailure(attempt) : linkFailCodeFor(message), at: since(attempt.origin) };
      // The computer has answered over another way: its first frame may still come.
      if (onlyDirect && attempt.seg.first_rpc !== undefined) return;
      end('fail');
    },
    startLinkRoute(route: LinkRoute): EndLinkRoute {
      const attempt = open;
      const start = clock.monotonic();
      return (result, code) => {
        if (attempt === undefined || attempt !== open) return;
        upsertRoute(attempt, { route, result, ...present({ code: result === 'fail' ? code : undefined, ms: since(start) }) });
      };
    },
    linkRtcProbe(iceMode: IceMode): LinkRtcProbe {
      const attempt = open;
      return createLinkRtcProbe({
        attemptId: attempt?.id ?? newLinkId('a'),
        iceMode,
        clock,
        edit(run) {
          if (attempt !== undefined && attempt === open) run(attempt);
        },
        routeFound(route) {
          dataChannelRoute = route;
        },
      });
    },
    noteLinkBannerShown(): void {
      if (open !== undefined) open.bannerShown = true;
    },
    noteLinkBootstrap(): void {
      if (open !== undefined) open.bootstraps++;
    },
    noteLinkResyncFull(): void {
      if (open !== undefined) open.resyncFull = true;
    },
  };

  return {
    end,
    discard(): void {
      open = undefined;
    },
    /**
     * Somebody else is signed in or another computer is chosen. A cold start goes on while it brings back what was saved,
     * since that is how its owner becomes known.
     */
    ownerChanged(): void {
      const isStarting = open?.phase === 'local' && open.seg.local_visible === undefined;
      if (open !== undefined && isStarting) open.owner = owner();
      else open = undefined;
      dataChannelRoute = 'unknown';
      recent = { owner: '', attempts: [] };
    },
    /** How long the open attempt may still go on; undefined without one. */
    timeLeft: () => (open === undefined ? undefined : open.origin + ATTEMPT_WINDOW_MS - clock.monotonic()),
    /** What the data channel last turned out to be. */
    dataChannelRoute: () => dataChannelRoute,
    /** For everybody who has a part in connecting. */
    calls,
  };
}
