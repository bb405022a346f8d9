import { MAX_FRAME_BYTES } from './sse-framer';

export interface EventPolicy {
  /** Every number must follow the one before it. Off for streams that spare their reader some events. */
  readonly expectContiguous: boolean;
  /** Frames that were let in and are not done yet. */
  readonly maxPending: number;
  /** What is remembered of effects, those of isolated frames included. */
  readonly maxReceipts: number;
  readonly maxPendingBytes: number;
  readonly maxFrameBytes: number;
  /** How often a repeatable effect that failed runs again at once: at most twice. */
  readonly idempotentSinkRetries: number;
}

const DEFAULT_POLICY: EventPolicy = {
  expectContiguous: false,
  maxPending: 512,
  maxReceipts: 2048,
  maxPendingBytes: 64 * 1024 * 1024,
  maxFrameBytes: MAX_FRAME_BYTES,
  idempotentSinkRetries: 0,
};

export function eventPolicy(given: Partial<EventPolicy> = {}): EventPolicy {
  const policy = { ...DEFAULT_POLICY, ...given };
  const bounds = [policy.maxPending, policy.maxReceipts, policy.maxPendingBytes, policy.maxFrameBytes];
  const isSound = bounds.every((bound) => Number.isSafeInteger(bound) && bound > 0) && [0, 1, 2].includes(policy.idempotentSinkRetries);
  if (!isSound) throw new TypeError('Invalid event ledger bounds');
  return policy;
}
