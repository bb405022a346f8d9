/** What counts within one run of the engine. */
export const startOfRun = (boot: string | null, advertisedHead: number) => ({
  boot,
  advertisedHead,
  committedCursor: 0,
  /** The least cursor that ends the resync. */
  requiredCursor: 0,
  /** Everything up to here was given up. */
  discardedThrough: 0,
  untrustedLive: false,
  /** Frames from this ordinal on are applied, but not committed. */
  barrier: undefined as number | undefined,
  /** Something was lost, and nobody can say where. */
  unplacedFailure: false,
  resumable: true,
  sequenceSeen: false,
  unsequencedSeen: false,
  /** The highest number seen, where numbers must follow each other. */
  contiguousHead: undefined as number | undefined,
});

type EngineRun = ReturnType<typeof startOfRun>;

/** The cursor passes a frame. */
export function advance(run: EngineRun, seq: number): void {
  run.committedCursor = Math.max(run.committedCursor, seq);
  run.sequenceSeen = true;
  if (run.untrustedLive && !run.unsequencedSeen && seq > run.discardedThrough) run.resumable = true;
}

/** Whether numbers are missing before this one; `pending` is the last that is under way. */
export function leavesGap(run: EngineRun, seq: number, pending: number | undefined): boolean {
  const isCounting = run.contiguousHead !== undefined || run.sequenceSeen || pending !== undefined;
  return isCounting && seq > Math.max(run.contiguousHead ?? 0, pending ?? 0, run.committedCursor) + 1;
}
