// When the stream alone can no longer keep the app right, it is read anew by other means. Why, and what is asked and answered.

/** The more urgent wins when two reasons meet. */
export const RESYNC_PRIORITY = {
  boot_changed: 5,
  stream_reset: 4,
  invalid_frame: 3,
  capacity: 2,
  gap: 2,
  sink_failed: 1,
  baseline: 0,
} as const;

export type ResyncReason = keyof typeof RESYNC_PRIORITY;

/** After these the stream goes on behind a hole. */
export const LEAVES_HOLE: ReadonlySet<ResyncReason> = new Set(['capacity', 'invalid_frame', 'gap', 'stream_reset']);

export interface ResyncRequest {
  readonly reason: ResyncReason;
  readonly scope: string;
  readonly boot: string | null;
  readonly advertisedHead: number;
  readonly committedCursor: number;
  /** The least cursor whose acknowledgement ends the resync. */
  readonly requiredCursor: number;
  readonly generation: number;
  /** Effects of which nobody knows whether they happened. */
  readonly unknownSinks: readonly string[];
  /** Where the engine stood when it first named its run; for "baseline" only. */
  readonly baselineSequence?: number;
}

/** Vouches that the app's state holds every event up to `cursor`. */
export interface ResyncAcknowledgement {
  readonly generation: number;
  readonly boot: string | null;
  readonly cursor: number;
  readonly complete: boolean;
}
