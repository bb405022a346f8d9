// Measures how a data channel comes up, for the attempt to connect that it belongs to.
import type { Clock } from '../../../../lib/clock';
import { fieldsOf, present } from '../../../../lib/json';
import type { LinkFailCode, LinkRoute, SegmentName } from '../../../../shared/link-telemetry/link-record';
import { countCandidates, parseCandidate, sdpCandidates } from './model/ice-candidates';
import {
  dataChannelRouteOf,
  markSegment,
  rtcRouteOf,
  segMs,
  upsertRoute,
  type CandidatePair,
  type DataChannelRoute,
  type LinkAttempt,
} from './model/link-attempt';

/** Whether relays are tried besides the direct way. */
export type IceMode = 'all' | 'direct';

export interface RtcOutcome {
  readonly ok: boolean;
  /** There were credentials for a relay. */
  readonly relayAvailable?: boolean;
  readonly pair?: CandidatePair;
  readonly localSdp?: string;
  /** The candidates of the other side, one line each. */
  readonly remote?: readonly string[];
  /** Another try has taken its place. */
  readonly superseded?: boolean;
  readonly code?: LinkFailCode;
}

export interface LinkRtcProbe {
  /** Sent with the offer, so that both ends report the same attempt. */
  readonly attemptId: string;
  iceId(id: string): void;
  seg(name: SegmentName): void;
  /** The clock of `signal`. */
  now(): number;
  /** The answer to the offer of `sentAt` is there, with what the computer says of its own time. */
  signal(sentAt: number, timings?: unknown): void;
  finish(outcome: RtcOutcome): void;
}

interface LinkRtcProbeDeps {
  readonly attemptId: string;
  readonly iceMode: IceMode;
  readonly clock: Pick<Clock, 'monotonic'>;
  /** Runs only while the attempt is open. */
  readonly edit: (run: (attempt: LinkAttempt) => void) => void;
  readonly routeFound: (route: DataChannelRoute) => void;
}

export function createLinkRtcProbe({ attemptId, iceMode, clock, edit, routeFound }: LinkRtcProbeDeps): LinkRtcProbe {
  const start = clock.monotonic();
  return {
    attemptId,
    now: clock.monotonic,
    iceId(id) {
      edit((attempt) => {
        if (/^[\w-]{1,64}$/.test(id)) attempt.iceId = id;
      });
    },
    seg(name) {
      edit((attempt) => {
        markSegment(attempt, name, clock.monotonic());
      });
    },
    signal(sentAt, timings) {
      edit(({ seg }) => {
        const { pc_total_ms: total, gather_ms: gather } = fieldsOf(timings);
        Object.assign(seg, present({ signal_rtt: segMs(clock.monotonic() - sentAt), pc_total: segMs(total), pc_gather: segMs(gather) }));
      });
    },
    finish({ ok, pair = {}, superseded = false, code = 'other', relayAvailable = false, localSdp = '', remote = [] }) {
      edit((attempt) => {
        noteCandidates(attempt, sdpCandidates(localSdp), remote);
        const timing = present({ ms: segMs(clock.monotonic() - start) });
        if (ok) {
          attempt.rtc = rtcRouteOf(pair);
          const route = dataChannelRouteOf(attempt.rtc);
          if (route !== 'unknown') upsertRoute(attempt, { route, result: 'ok', ...timing });
          routeFound(route);
          return;
        }
        const failed = (route: LinkRoute, why: LinkFailCode) => {
          upsertRoute(attempt, { route, ...(superseded ? { result: 'superseded' } : { result: 'fail', code: why }), ...timing });
        };
        failed('direct', code);
        if (iceMode === 'all') failed('relay', relayAvailable ? code : 'turn_unavailable');
      });
    },
  };
}

function noteCandidates(attempt: LinkAttempt, own: readonly string[], theirs: readonly string[]): void {
  const [local, remote] = [own, theirs].map(countCandidates).map((counts) => (Object.keys(counts).length > 0 ? counts : undefined));
  if (local !== undefined || remote !== undefined) attempt.cands = present({ local, remote });
  if (own.some((line) => parseCandidate(line).family === 'v6')) attempt.net = { ...attempt.net, ipv6: 'yes' };
}
