// Whether the app is in front and may recover, and when the phone says that it was started or brought to the front.
import type { Clock } from '../../../../lib/clock';
import type { AppState, AppStateName } from '../../../platform/app-state/port';
import type { NativeProof, NativeProofs } from '../../../platform/native-proofs/port';
import { createNativeClockMapping, type MappedStamp, type NativeMoment } from './model/native-clock-mapping';

/** How far ahead of the script's time a native stamp may lie and still be believed. */
const FUTURE_TOLERANCE_MS = 1000;

export interface ActivityGates {
  isForeground(): boolean;
  /** Whether connections may be recovered now: a phone that says that the app is in the background is believed. */
  canRecover(): boolean;
  /** Wall time of the app's start or of its last return to the front. */
  nativeStartedAt(moment: NativeMoment): number | undefined;
  /** The same moments on the script's monotonic clock. */
  nativeStartedClock(moment: NativeMoment): MappedStamp | undefined;
}

interface ActivityGatesDeps {
  readonly appState: AppState;
  readonly proofs: NativeProofs | null;
  readonly clock: Pick<Clock, 'wall' | 'monotonic'>;
}

const isMobileForeground = (state: AppStateName) => state !== 'background';

export function createNativeActivityGates({ appState, proofs, clock }: ActivityGatesDeps): ActivityGates {
  const mapping = createNativeClockMapping();
  const proof = (): NativeProof | undefined => {
    try {
      return proofs?.getProof();
    } catch {
      return undefined;
    }
  };
  const isForeground = () => isMobileForeground(appState.current());

  return {
    isForeground,
    canRecover: () => isForeground() && proof()?.foreground !== false,
    nativeStartedAt(moment) {
      const at = proof()?.[moment];
      return at !== undefined && Number.isFinite(at) && at > 0 && at <= clock.wall() + FUTURE_TOLERANCE_MS ? at : undefined;
    },
    nativeStartedClock(moment) {
      if (proofs === null) return undefined;
      try {
        const before = clock.monotonic();
        const reading = proofs.getLifecycleProof();
        return mapping.observe(reading, before, clock.monotonic()) ? mapping.started(moment) : undefined;
      } catch {
        mapping.clear();
        return undefined;
      }
    },
  };
}
