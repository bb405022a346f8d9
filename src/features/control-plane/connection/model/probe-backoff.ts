/** After how long the way over the home network, or a better one than a relay, is tried again: 5, 15 and 30 minutes. */
const PROBE_BACKOFF_MS = [300_000, 900_000, 1_800_000] as const;

/** Steps count from 1; behind the last the delay stays. */
export const probeBackoffDelay = (step: number): number => PROBE_BACKOFF_MS[Math.min(Math.max(0, Math.floor(step) - 1), 2)] ?? 0;
