// Finds the script's own time for moments that the phone's system side has stamped, such as the start of the app.
//
// Both sides are read close together; what the two clocks may have drifted apart widens the answer's bounds.
import type { LifecycleProof } from '../../../../platform/native-proofs/port';

/** The furthest that the two readings, or the system's own steps, may lie apart. */
const TOLERANCE_MS = 50;

const clockSources: readonly string[] = ['android-elapsed-realtime', 'ios-system-uptime', 'harmony-monotonic'];

/** A moment on the script's monotonic clock, with how far off it may be. */
export interface MappedStamp {
  readonly at: number;
  readonly earliest: number;
  readonly latest: number;
  readonly errorBoundMs: number;
  readonly source: string;
  readonly generation: number;
  readonly sampledBefore: number;
  readonly sampledAfter: number;
  readonly nativeStamp: number;
}

export type NativeMoment = 'applicationStartedAt' | 'foregroundAt';

interface NativeClockMapping {
  /** Takes a proof with the script's time just before and just after it was read; answers whether it can be trusted. */
  observe(proof: LifecycleProof, before: number, after: number): boolean;
  started(moment: NativeMoment): MappedStamp | undefined;
  clear(): void;
}

interface Observation {
  readonly proof: LifecycleProof;
  readonly before: number;
  readonly after: number;
  readonly drift: number;
}

export function createNativeClockMapping(): NativeClockMapping {
  let last: Observation | undefined;

  const isSound = (proof: LifecycleProof, before: number, after: number) =>
    Number.isFinite(before) &&
    Number.isFinite(after) &&
    after >= before &&
    after - before <= TOLERANCE_MS &&
    Number.isSafeInteger(proof.generation) &&
    proof.generation >= 0 &&
    typeof proof.foreground === 'boolean' &&
    Number.isFinite(proof.monotonicNow) &&
    proof.monotonicNow >= 0 &&
    proof.resolutionMs > 0 &&
    proof.resolutionMs <= TOLERANCE_MS &&
    clockSources.includes(proof.clockSource);

  return {
    observe(proof, before, after) {
      const previous = last;
      last = undefined;
      if (!isSound(proof, before, after)) return false;
      const drift = driftSince(previous, proof, before, after);
      if (drift === undefined) return false;
      last = { proof: { ...proof }, before, after, drift };
      return true;
    },
    started(moment) {
      const stamp = moment === 'applicationStartedAt' ? last?.proof.applicationStartedMonotonic : last?.proof.foregroundMonotonic;
      return last === undefined || stamp === undefined ? undefined : map(last, stamp);
    },
    clear() {
      last = undefined;
    },
  };
}

/** Undefined when the system's clock went backwards. */
function driftSince(previous: Observation | undefined, proof: LifecycleProof, before: number, after: number): number | undefined {
  if (previous?.proof.generation !== proof.generation || previous.proof.clockSource !== proof.clockSource) return 0;
  const grown = proof.monotonicNow - previous.proof.monotonicNow;
  if (grown < 0) return undefined;
  const resolution = proof.resolutionMs + previous.proof.resolutionMs;
  return Math.max(0, before - previous.after - resolution - grown, grown - (after - previous.before + resolution));
}

function map({ proof, before, after, drift }: Observation, stamp: number): MappedStamp | undefined {
  if (!Number.isFinite(stamp) || stamp < 0 || stamp > proof.monotonicNow) return undefined;
  const offset = stamp - proof.monotonicNow;
  const earliest = before + offset - proof.resolutionMs - drift;
  const latest = after + offset + proof.resolutionMs + drift;
  return {
    at: (earliest + latest) / 2,
    earliest,
    latest,
    errorBoundMs: (latest - earliest) / 2,
    source: proof.clockSource,
    generation: proof.generation,
    sampledBefore: before,
    sampledAfter: after,
    nativeStamp: stamp,
  };
}
