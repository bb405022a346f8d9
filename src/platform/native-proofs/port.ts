export interface NativeProof {
  readonly foreground?: boolean;
  readonly applicationStartedAt?: number;
  readonly foregroundAt?: number;
  readonly qaTracingAllowed?: boolean;
  readonly [counter: string]: number | boolean | undefined;
}

export interface LifecycleProof {
  readonly generation: number;
  readonly foreground: boolean;
  readonly monotonicNow: number;
  readonly resolutionMs: number;
  readonly clockSource: string;
  readonly applicationStartedMonotonic?: number;
  readonly foregroundMonotonic?: number;
}

/** What the phone's system side knows of the app's start and returns to the front. Null where the build has no such module. */
export interface NativeProofs {
  getProof(): NativeProof;
  getLifecycleProof(): LifecycleProof;
  recordAppRequest(text: string): void;
  recordTrace(text: string): void;
}
