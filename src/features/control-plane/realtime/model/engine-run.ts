// What counts within one run of the engine, and what moves its cursor.
import { LEAVES_HOLE } from './resync';
import type { ResyncReason } from './resync';

const startOfRun = (boot: string | null, advertisedHead: number) => ({
  boot,
  advertisedHead,
  committedCursor: 0,
  /** The app's state may lag or miss effects. */
  degraded: false,
  /** The owner has been asked to bring the state up to date, and has not brought enough yet. */
  resyncOutstanding: false,
  /** The least cursor that ends the resync. */
  requiredCursor: 0,
  /** Frames from this ordinal on are applied, but not committed. */
  barrier: undefined as number | undefined,
  /** Something was lost, and nobody can say where. */
  unplacedFailure: false,
  /** Everything up to here was given up. */
  discardedThrough: 0,
  untrustedLive: false,
  resumable: true,
  sequenceSeen: false,
  unsequencedSeen: false,
  /** The highest number seen, where numbers must follow each other. */
  contiguousHead: undefined as number | undefined,
});

export type EngineRun = ReturnType<typeof startOfRun>;

export const createRun = (): EngineRun => startOfRun(null, 0);

/** Counts everything anew, except what is `kept`. */
export function restart(run: EngineRun, boot: string | null, advertisedHead: number, kept: Partial<EngineRun> = {}): void {
  Object.assign(run, startOfRun(boot, advertisedHead), kept);
}

/** After a read the cursor may be ahead of a slow line. If it is ahead by more than this, it has taken over a wrong number. */
const MOST_AHEAD = 10_000;

/** Whether the computer's real events lie far behind the cursor: none of them would ever be applied. */
export const isFarAhead = (run: EngineRun, head: number | undefined) => head !== undefined && run.committedCursor > head + MOST_AHEAD;

/** The event has had its effects, or nobody waits for them any longer. */
export const isPast = (run: EngineRun, seq: number) => seq <= Math.max(run.committedCursor, run.discardedThrough);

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

/** The stream alone cannot keep the state right up to `head`. True when that is more than the owner was asked for so far. */
export function fallBehind(run: EngineRun, reason: ResyncReason, head: number, nextOrdinal: () => number): boolean {
  const { requiredCursor, barrier } = run;
  run.degraded = true;
  run.resyncOutstanding = true;
  if (LEAVES_HOLE.has(reason)) run.barrier ??= nextOrdinal();
  run.requiredCursor = Math.max(requiredCursor, run.committedCursor, head);
  return run.requiredCursor > requiredCursor || run.barrier !== barrier;
}

/** The owner vouches for the state up to a cursor. That ends the resync when it is far enough and nothing is lost elsewhere. */
export function catchUp(run: EngineRun, cursor: number): void {
  run.committedCursor = cursor;
  run.sequenceSeen = true;
  run.resyncOutstanding = run.unplacedFailure || cursor < run.requiredCursor;
  run.resumable = !run.untrustedLive || !run.resyncOutstanding;
  if (run.resyncOutstanding) return;
  run.untrustedLive = false;
  run.barrier = undefined;
}
