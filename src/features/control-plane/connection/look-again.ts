// The one timer that brings the phone back to its computer: to open the line again, to look for a road after a failure, or for
// a better one while all is well.
import { RecoveryReason } from '../core/recovery-reason';
import { retryPause } from '../core/retry-pause';
import type { ConnectionData } from '../core/state';
import type { Link } from './link';

/** After how long a better road is looked for again: 5, 15 and 30 minutes. */
const PROBE_BACKOFF_MS = [300_000, 900_000, 1_800_000] as const;

/** Steps count from 1; behind the last the delay stays. */
export const probeBackoffDelay = (step: number): number => PROBE_BACKOFF_MS[Math.min(Math.max(0, Math.floor(step) - 1), 2)] ?? 0;

const FIRST_UPGRADE_MS = 10_000;
const AT_ONCE = -1;
const LAST_STEP = 3;

export interface LookAgain {
  /** Opens the line again, whatever asks for another road meanwhile. */
  forLine(ms: number, open: () => void): void;
  forRoad(ms: number, reason: string): void;
  /** The pause grows with the number of attempts that have failed. */
  afterFailure(attempts: number): void;
  /** While a road works that a better one could replace. A relay is left as soon as possible. */
  forBetter(road: Pick<ConnectionData, 'transportMode' | 'rtcRoute'>): void;
  /** The last look has changed nothing: the next comes later. */
  climb(): void;
  /** Another road is in use, or the app has been away: the looks begin anew. `soon`: the better road may be back in a moment. */
  startOver(soon?: boolean): void;
  cancel(): void;
}

/** `look` asks for an attempt. Nothing follows once recovery has given up. */
export function createLookAgain(link: Link, look: (reason: string) => void): LookAgain {
  let pending: { readonly purpose: 'better' | 'road' | 'line'; readonly cancel: () => void } | undefined;
  /** How many looks in a row have changed nothing. */
  let looks = 0;

  const cancel = () => {
    pending?.cancel();
    pending = undefined;
  };
  const schedule = (purpose: 'better' | 'road' | 'line', ms: number, run: () => void) => {
    cancel();
    if (link.automaticRecoveryStopped()) return;
    const release = link.scheduleOwned(() => {
      pending = undefined;
      if (!link.automaticRecoveryStopped()) run();
    }, ms);
    pending = { purpose, cancel: release };
  };

  const lookAgain: LookAgain = {
    forLine(ms, open) {
      schedule('line', ms, open);
    },
    forRoad(ms, reason) {
      if (pending?.purpose === 'line') return;
      schedule('road', ms, () => {
        look(reason);
      });
    },
    afterFailure(attempts) {
      lookAgain.forRoad(retryPause(attempts), RecoveryReason.RecoveryRetry);
    },
    forBetter({ transportMode, rtcRoute }) {
      if (transportMode === 'lan-direct') return cancel();
      if (pending?.purpose === 'better') return;
      const isRelayed = transportMode === 'webrtc' && rtcRoute === 'relay';
      const step = isRelayed ? Math.max(0, looks) : looks + 1;
      schedule('better', step === 0 ? FIRST_UPGRADE_MS : probeBackoffDelay(step), () => {
        look(isRelayed ? RecoveryReason.PeerUpgrade : RecoveryReason.RecoveryRetry);
      });
    },
    climb() {
      looks = Math.min(LAST_STEP, looks + 1);
    },
    startOver(soon = false) {
      looks = soon ? AT_ONCE : 0;
      cancel();
    },
    cancel,
  };
  return lookAgain;
}
